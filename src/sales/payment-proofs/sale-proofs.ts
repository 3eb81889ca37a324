import { hasPermission, requirePermission } from '../../core/access.ts';
import { writeAuditLog } from '../../core/audit.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { insertRow } from '../../core/database/rows.ts';
import { fail, invalidError, notFoundError } from '../../core/errors.ts';
import { keptDays } from '../../core/kept-days.ts';
import { fetchPhoto } from '../../core/photos/fetch-photo.ts';
import { deletePhoto, keepPhoto, markPhotoDeleted } from '../../core/photos/keep-photo.ts';
import { readStoredPhoto } from '../../core/photos/photo-store.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { daysAfter, nowIso } from '../../core/time.ts';
import type { PickedPhoto } from '../../platform/photos.ts';
import { requireOwnOutletSale } from '../document-outlet.ts';
import { canHaveProof, type PaymentProof } from './payment-proof.ts';
import { paymentProofPhotos } from './proof-photos.ts';

/** The payments of a sale that can have a proof, each with the newest one. */
interface SalePaymentProofs {
  payments: ProvablePayment[];
  /** The user may add, replace and delete them. */
  mayChange: boolean;
}

export interface ProvablePayment {
  id: string;
  method: string;
  amount: number;
  proof: PaymentProof | null;
}

export async function loadSalePaymentProofs(context: RequestContext, saleId: string): Promise<SalePaymentProofs> {
  const { database, services } = context;
  const sale = requireOwnOutletSale(context, saleId);
  const payments: ProvablePayment[] = [];
  for (const { id, method, amount } of salePayments(database, saleId)) {
    const row = latestPaymentProof(database, id);
    const proof = row && proofFromRow(row, await readStoredPhoto(services.photoFiles, row.id));
    payments.push({ id, method, amount, proof });
  }
  return { payments, mayChange: canVerifyPayment(context, sale) };
}

function salePayments(database: AppDatabase, saleId: string): Pick<Row<'payments'>, 'id' | 'method' | 'amount'>[] {
  return database
    .selectAll<Pick<Row<'payments'>, 'id' | 'method' | 'amount'>>(
      'SELECT id, method, amount FROM payments WHERE sale_id = ? ORDER BY at, rowid',
      [saleId],
    )
    .filter(({ method }) => canHaveProof(method));
}

const latestPaymentProof = (database: AppDatabase, paymentId: string): Row<'payment_proofs'> | null =>
  database.selectOne(
    'SELECT * FROM payment_proofs WHERE payment_id = ? AND deleted_at IS NULL ORDER BY taken_at DESC, id DESC LIMIT 1',
    [paymentId],
  );

const proofFromRow = (row: Row<'payment_proofs'>, photo: Uint8Array | null): PaymentProof => ({
  id: row.id,
  saleId: row.sale_id,
  paymentId: row.payment_id,
  photo,
  storage: row.cloud !== 1 ? 'device' : row.uploaded_at === null ? 'waiting' : 'server',
  purgeAt: row.purge_at,
});

/** Besides those who verify payments, a cashier sees to the proofs of the sales that he or she rang up. */
const canVerifyPayment = (context: RequestContext, sale: Row<'sales'>): boolean =>
  hasPermission(context, 'payments.verify') ||
  (hasPermission(context, 'sales.checkout') && sale.user_id === context.session.userId);

function requireProvableSale(context: RequestContext, saleId: string): Row<'sales'> {
  const sale = requireOwnOutletSale(context, saleId);
  if (!canVerifyPayment(context, sale)) requirePermission(context, 'payments.verify');
  return sale;
}

/**
 * Keeps a photo for one payment of a sale, the first that can have one unless it is named, in place of the photo that
 * it had.
 */
export async function savePaymentProof(
  context: RequestContext,
  saleId: string,
  { bytes, source }: PickedPhoto,
  paymentId?: string,
): Promise<void> {
  const { database, session, services } = context;
  const sale = requireProvableSale(context, saleId);
  if (source !== 'CAMERA' && source !== 'GALLERY') throw invalidError('Sumber foto tidak valid');
  if (sale.status === 'VOIDED') throw invalidError('Transaksi ini sudah dibatalkan');
  const payment =
    salePayments(database, saleId).find(({ id }) => paymentId === undefined || id === paymentId) ??
    fail(invalidError('Foto bukti hanya untuk pembayaran transfer, QRIS, atau e-wallet'));

  await keepPhoto(services, bytes, (photo) => {
    const now = nowIso();
    const previous = latestPaymentProof(database, payment.id);
    if (previous) markPhotoDeleted(database, paymentProofPhotos, previous.id);
    insertRow(database, 'payment_proofs', {
      ...photo,
      payment_id: payment.id,
      sale_id: saleId,
      user_id: session.userId,
      source,
      taken_at: now,
      cloud: true,
      purge_at: proofPurgeAt(now),
      created_at: now,
      updated_at: now,
    });
    writeAuditLog(database, session.userId, 'PAYMENT_PROOF_ADD', 'sales', {
      entityId: saleId,
      after: { paymentId: payment.id, proofId: photo.id, source, replaced: previous?.id },
      note: previous ? 'Foto bukti bayar diganti' : 'Foto bukti bayar',
    });
    return previous?.id;
  });
}

const proofPurgeAt = (takenAt: string): string => daysAfter(takenAt, keptDays.paymentProof);

export async function deletePaymentProof(context: RequestContext, proofId: string): Promise<void> {
  const { database, session, services } = context;
  const proof =
    database.selectOne<Row<'payment_proofs'>>('SELECT * FROM payment_proofs WHERE id = ? AND deleted_at IS NULL', [
      proofId,
    ]) ?? fail(notFoundError('Foto bukti'));
  requireProvableSale(context, proof.sale_id);
  await deletePhoto(services, paymentProofPhotos, proofId, () => {
    writeAuditLog(database, session.userId, 'PAYMENT_PROOF_DELETE', 'sales', {
      entityId: proof.sale_id,
      after: { paymentId: proof.payment_id, proofId },
      note: 'Foto bukti bayar dihapus',
    });
  });
}

export const fetchPaymentProofPhoto = (context: RequestContext, proofId: string): Promise<Uint8Array> =>
  fetchPhoto(context, paymentProofPhotos, proofId);
