import { hasPermission, requirePermission } from '../../core/access.ts';
import { writeAuditLog } from '../../core/audit.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { insertRow, updateWhere } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { AppError, fail, invalidError, notFoundError } from '../../core/errors.ts';
import { uuidV7 } from '../../core/ids.ts';
import { stripPhotoMetadata } from '../../core/photos/photo-metadata.ts';
import { deleteStoredPhoto, readStoredPhoto, storePhoto } from '../../core/photos/photo-store.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import type { AppServices } from '../../core/services.ts';
import { isoUtc, nowIso } from '../../core/time.ts';
import type { PickedPhoto } from '../../platform/photos.ts';
import { getSale } from '../stored-sale.ts';
import { canHaveProof, elsewhereText, type PaymentProof } from './payment-proof.ts';
import { downloadPaymentProofPhoto, paymentProofUploadActive } from './proof-server.ts';

const keptDays = 90;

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
  const payments: ProvablePayment[] = [];
  for (const { id, method, amount } of salePayments(database, saleId)) {
    const row = latestPaymentProof(database, id);
    const proof = row && proofFromRow(row, await readStoredPhoto(services.photoFiles, row.id));
    payments.push({ id, method, amount, proof });
  }
  return { payments, mayChange: canVerifyPayment(context, saleId) };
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
function canVerifyPayment(context: RequestContext, saleId: string): boolean {
  if (hasPermission(context, 'payments.verify')) return true;
  const { database, session } = context;
  const sale = database.selectOne<{ user_id: string }>('SELECT user_id FROM sales WHERE id = ?', [saleId]);
  return hasPermission(context, 'sales.checkout') && sale?.user_id === session.userId;
}

function requireCanVerifyPayment(context: RequestContext, saleId: string): void {
  if (!canVerifyPayment(context, saleId)) requirePermission(context, 'payments.verify');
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
  requireCanVerifyPayment(context, saleId);
  if (source !== 'CAMERA' && source !== 'GALLERY') throw invalidError('Sumber foto tidak valid');
  if (getSale(database, saleId).status === 'VOIDED') throw invalidError('Transaksi ini sudah dibatalkan');
  const payment =
    salePayments(database, saleId).find(({ id }) => paymentId === undefined || id === paymentId) ??
    fail(invalidError('Foto bukti hanya untuk pembayaran transfer, QRIS, atau e-wallet'));

  const id = uuidV7();
  const stored = await storePhoto(services.photoFiles, id, stripPhotoMetadata(bytes));
  const previous = latestPaymentProof(database, payment.id);
  try {
    runInTransaction(database, () => {
      const now = nowIso();
      if (previous) softDelete(database, previous, now);
      insertRow(database, 'payment_proofs', {
        id,
        payment_id: payment.id,
        sale_id: saleId,
        user_id: session.userId,
        source,
        taken_at: now,
        ...stored,
        cloud: true,
        purge_at: proofPurgeAt(now),
        created_at: now,
        updated_at: now,
      });
      writeAuditLog(database, session.userId, 'PAYMENT_PROOF_ADD', 'sales', {
        entityId: saleId,
        after: { paymentId: payment.id, proofId: id, source, replaced: previous?.id },
        note: previous ? 'Foto bukti bayar diganti' : 'Foto bukti bayar',
      });
    });
  } catch (error) {
    await dropPhoto(services, id);
    throw error;
  }
  if (previous) await dropPhoto(services, previous.id);
}

const proofPurgeAt = (takenAt: string): string => isoUtc(new Date(Date.parse(takenAt) + keptDays * 86_400_000));

export async function deletePaymentProof(context: RequestContext, proofId: string): Promise<void> {
  const { database, session, services } = context;
  const proof = findProof(database, proofId) ?? fail(notFoundError('Foto bukti'));
  requireCanVerifyPayment(context, proof.sale_id);
  runInTransaction(database, () => {
    softDelete(database, proof, nowIso());
    writeAuditLog(database, session.userId, 'PAYMENT_PROOF_DELETE', 'sales', {
      entityId: proof.sale_id,
      after: { paymentId: proof.payment_id, proofId },
      note: 'Foto bukti bayar dihapus',
    });
  });
  await dropPhoto(services, proofId);
}

const findProof = (database: AppDatabase, id: string): Row<'payment_proofs'> | null =>
  database.selectOne('SELECT * FROM payment_proofs WHERE id = ? AND deleted_at IS NULL', [id]);

function softDelete(database: AppDatabase, { id, version }: Row<'payment_proofs'>, now: string): void {
  updateWhere(database, 'payment_proofs', { deleted_at: now, updated_at: now, version: version + 1 }, 'id = ?', [id]);
}

/** The rows are settled by now: a file that can't be deleted must not look like a failure, and goes another time. */
const dropPhoto = ({ photoFiles }: AppServices, id: string): Promise<void> =>
  deleteStoredPhoto(photoFiles, id).catch(() => undefined);

/** The photo of a proof, fetched from the server when another device took it; from then on it is here too. */
export async function fetchPaymentProofPhoto(
  { database, services }: RequestContext,
  proofId: string,
): Promise<Uint8Array> {
  const { photoFiles, serverAccess } = services;
  const stored = await readStoredPhoto(photoFiles, proofId);
  if (stored) return stored;
  const proof = findProof(database, proofId);
  if (proof?.cloud !== 1 || proof.uploaded_at === null) throw new AppError('NOT_FOUND', elsewhereText);
  if (!paymentProofUploadActive(services)) {
    throw new AppError(
      'SYNC_REQUIRED',
      'Foto bukti ada di server. Nyalakan sinkronisasi dan sambungkan HP ke internet untuk melihatnya.',
    );
  }
  const photo = await downloadPaymentProofPhoto(serverAccess, proofId);
  await storePhoto(photoFiles, proofId, photo);
  return photo;
}
