import type { PriceQuote, QuoteRequest } from '../../catalog/pricing/quote.ts';
import type { PostedRefund, PostedSale, RefundedLine, SaleHook } from '../../catalog/pricing/sale-hooks.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { hasRow, hasTable, insertRow } from '../../core/database/rows.ts';
import { AppError, invalidError } from '../../core/errors.ts';
import { roundHalfAwayFromZero } from '../../core/formats.ts';
import { uuidV7, voidEntryId } from '../../core/ids.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { sumOf } from '../../core/sum-of.ts';
import { daysAfter } from '../../core/time.ts';

/** A package of visits, bought once and used up over time. What is left of it goes when the money goes back. */
export const visitPackagesHook: SaleHook = {
  validateSale: requireCustomer,
  afterSalePosted: grantVisits,
  afterRefundLine: withdrawReturnedVisits,
  afterSaleVoided: undoVisits,
};

type VisitPackage = Pick<Row<'laundry_packages'>, 'id' | 'name' | 'quota_milli' | 'valid_days' | 'sale_variant_id'>;
type QuotaEntry = Row<'laundry_quota_txns'>;

/** By the variant that is sold for them. */
function visitPackages(database: AppDatabase): Map<string, VisitPackage> {
  if (!hasTable(database, 'laundry_packages')) return new Map();
  const packages = database.selectAll<VisitPackage>(
    `SELECT id, name, quota_milli, valid_days, sale_variant_id FROM laundry_packages
     WHERE deleted_at IS NULL AND unit = 'sesi' ORDER BY name COLLATE NOCASE`,
  );
  return new Map(packages.map((visits) => [visits.sale_variant_id, visits]));
}

function requireCustomer({ database }: RequestContext, { customerId }: QuoteRequest, { lines }: PriceQuote): void {
  if (customerId) return;
  const packages = visitPackages(database);
  const line = lines.find(({ variantId }) => packages.has(variantId));
  if (line) {
    throw new AppError('CUSTOMER_REQUIRED', `Pilih pelanggan untuk menjual ${line.name} (sesi disimpan per pelanggan)`);
  }
}

function grantVisits(
  { database, session }: RequestContext,
  { id: saleId, number, at }: PostedSale,
  { customerId }: QuoteRequest,
  { lines }: PriceQuote,
): void {
  if (!customerId) return;
  const packages = visitPackages(database);
  for (const { variantId, qtyMilli } of lines) {
    const visits = packages.get(variantId);
    if (!visits) continue;
    if (qtyMilli % 1000 !== 0) throw invalidError(`Jumlah paket ${visits.name} harus bilangan bulat`);
    const count = qtyMilli / 1000;
    insertRow(database, 'laundry_quota_txns', {
      id: uuidV7(),
      customer_id: customerId,
      package_id: visits.id,
      kind: 'GRANT',
      qty_milli: count * visits.quota_milli,
      expires_at: expiryAfter(at, visits.valid_days),
      ref_type: 'sale',
      ref_id: saleId,
      note: count > 1 ? `${number} ×${count}` : number,
      user_id: session.userId,
      at,
      created_at: at,
      updated_at: at,
    });
  }
}

const expiryAfter = (at: string, days: number): string => (days < 1 ? '9999-12-31T23:59:59.999Z' : daysAfter(at, days));

/** Visits that were made before the return stay made. */
function withdrawReturnedVisits(
  context: RequestContext,
  refund: PostedRefund,
  { item, qtyMilli }: RefundedLine,
  sale: Row<'sales'>,
): void {
  const { database } = context;
  if (!hasTable(database, 'laundry_packages')) return;
  const grants = database.selectAll<QuotaEntry>(
    `SELECT g.* FROM laundry_quota_txns g JOIN laundry_packages p ON p.id = g.package_id
     WHERE g.ref_type = 'sale' AND g.ref_id = ? AND g.kind = 'GRANT' AND p.sale_variant_id = ? ORDER BY g.rowid`,
    [sale.id, item.variant_id],
  );
  // The package may hold another number of visits by now, so the sale itself tells what one of them was.
  const granted = sumOf(grants.map(({ qty_milli }) => qty_milli));
  const visitsOf = (packagesMilli: number) =>
    roundHalfAwayFromZero((granted * packagesMilli) / soldMilli(database, item));
  const { refunded_qty_milli: before } = item;
  let due = visitsOf(before + qtyMilli) - visitsOf(before);
  for (const grant of grants) {
    const withdrawn = Math.min(due, visitsLeft(database, grant));
    due -= withdrawn;
    reverseQuota(context, grant, -withdrawn, {
      ref_type: 'refund',
      ref_id: refund.id,
      note: 'Retur penjualan paket',
      at: refund.at,
    });
  }
}

const soldMilli = (database: AppDatabase, { sale_id, variant_id }: Row<'sale_items'>): number =>
  database.selectOne<{ milli: number }>(
    'SELECT sum(qty_milli) AS milli FROM sale_items WHERE sale_id = ? AND variant_id = ?',
    [sale_id, variant_id],
  )?.milli as number;

/** Gives back the visits that the sale used before it withdraws those that it sold: they may be the same. */
function undoVisits(
  context: RequestContext,
  sale: Row<'sales'>,
  _items: readonly Row<'sale_items'>[],
  at: string,
): void {
  const { database } = context;
  if (!hasTable(database, 'laundry_quota_txns')) return;
  const entriesOfSale = (kind: 'USE' | 'GRANT') =>
    database.selectAll<QuotaEntry>(
      "SELECT * FROM laundry_quota_txns WHERE ref_type = 'sale' AND ref_id = ? AND kind = ? ORDER BY rowid",
      [sale.id, kind],
    );
  const document = { ref_type: 'sale_void', ref_id: sale.id, at };
  for (const use of entriesOfSale('USE')) {
    const id = voidEntryId(use.id);
    if (!hasRow(database, 'laundry_quota_txns', id))
      reverseQuota(context, use, -use.qty_milli, { ...document, id, note: 'Void pengambilan' });
  }
  for (const grant of entriesOfSale('GRANT')) {
    reverseQuota(context, grant, -visitsLeft(database, grant), { ...document, note: 'Void penjualan paket' });
  }
}

const visitsLeft = (database: AppDatabase, { id, qty_milli }: QuotaEntry): number => {
  const row = database.selectOne<{ moved: number }>(
    'SELECT coalesce(sum(qty_milli), 0) AS moved FROM laundry_quota_txns WHERE grant_id = ?',
    [id],
  );
  return Math.max(0, qty_milli + (row?.moved ?? 0));
};

function reverseQuota(
  { database, session }: RequestContext,
  { id, customer_id, package_id, kind, grant_id }: QuotaEntry,
  qtyMilli: number,
  document: Pick<QuotaEntry, 'ref_type' | 'ref_id' | 'note' | 'at'> & { id?: string },
): void {
  if (qtyMilli === 0) return;
  insertRow(database, 'laundry_quota_txns', {
    id: uuidV7(),
    ...document,
    customer_id,
    package_id,
    kind: 'REVERSAL',
    qty_milli: qtyMilli,
    grant_id: kind === 'GRANT' ? id : grant_id,
    user_id: session.userId,
    created_at: document.at,
    updated_at: document.at,
  });
}
