import { scaleMilli } from '../../catalog/quantities.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { hasTable, insertRow } from '../../core/database/rows.ts';
import { uuidV7 } from '../../core/ids.ts';
import { readTexts } from '../../core/json.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { sumOf } from '../../core/sum-of.ts';
import { nowIso } from '../../core/time.ts';
import { mergedCustomerIds } from '../../customers/merged-customers.ts';
import type { OrderLine, ServiceOrder } from '../order-records.ts';

/** What is left of a package of laundry that a customer has paid for. */
interface QuotaGrant {
  id: string;
  packageId: string;
  unit: string;
  remainingMilli: number;
  serviceVariantIds: string[];
}

/** How much of an order a customer's packages pay. */
export interface QuotaUse {
  /** By line. */
  covered: Map<string, { qtyMilli: number; quotaValue: number }>;
  grants: { grantId: string; packageId: string; qtyMilli: number }[];
}

/** What runs out first comes first. */
function laundryQuotaGrants(database: AppDatabase, customerId: string): QuotaGrant[] {
  const grants = database.selectAll<Omit<QuotaGrant, 'serviceVariantIds'> & { services: string }>(
    `SELECT g.id, g.package_id AS packageId, coalesce(p.unit, 'kg') AS unit, p.service_variant_ids_json AS services,
       g.qty_milli + coalesce((SELECT sum(u.qty_milli) FROM laundry_quota_txns u WHERE u.grant_id = g.id), 0) AS remainingMilli
     FROM laundry_quota_txns g JOIN laundry_packages p ON p.id = g.package_id
     WHERE g.customer_id IN (SELECT value FROM json_each(?)) AND g.kind = 'GRANT' AND g.expires_at > ?
     ORDER BY g.expires_at, g.at`,
    [JSON.stringify(mergedCustomerIds(database, customerId)), nowIso()],
  );
  return grants
    .filter(({ remainingMilli }) => remainingMilli > 0)
    .map(({ services, ...grant }) => ({ ...grant, serviceVariantIds: readTexts(services) }));
}

/** Null for what no package can pay. */
export function allocateLaundryQuota(
  database: AppDatabase,
  { kind, customer_id }: ServiceOrder,
  lines: readonly OrderLine[],
): QuotaUse | null {
  if (kind !== 'LAUNDRY' || !hasTable(database, 'laundry_quota_txns')) return null;
  const grants = laundryQuotaGrants(database, customer_id);
  const use: QuotaUse = { covered: new Map(), grants: [] };
  for (const { id, variant_id, qty_milli, unit_price } of lines) {
    let needed = qty_milli;
    for (const grant of grants) {
      const taken = grant.serviceVariantIds.includes(variant_id ?? '') ? Math.min(needed, grant.remainingMilli) : 0;
      if (taken < 1) continue;
      grant.remainingMilli -= taken;
      needed -= taken;
      use.grants.push({ grantId: grant.id, packageId: grant.packageId, qtyMilli: taken });
    }
    const qtyMilli = qty_milli - needed;
    if (qtyMilli > 0) use.covered.set(id, { qtyMilli, quotaValue: scaleMilli(unit_price, qtyMilli) });
  }
  return use;
}

/** Takes what a sale used from the customer's packages. */
export function recordQuotaUse(
  { database, session }: RequestContext,
  { number, customer_id }: ServiceOrder,
  { grants }: QuotaUse,
  saleId: string,
  at: string,
): void {
  for (const { grantId, packageId, qtyMilli } of grants) {
    insertRow(database, 'laundry_quota_txns', {
      id: uuidV7(),
      customer_id,
      package_id: packageId,
      kind: 'USE',
      qty_milli: -qtyMilli,
      grant_id: grantId,
      ref_type: 'sale',
      ref_id: saleId,
      note: `Order ${number}`,
      user_id: session.userId,
      at,
      created_at: at,
      updated_at: at,
    });
  }
}

export const quotaQtyUsed = (use: QuotaUse | null): number =>
  sumOf((use?.grants ?? []).map(({ qtyMilli }) => qtyMilli));

/** In what the customer's packages count; null where nothing is left of any. */
export function quotaUnitLabel(database: AppDatabase, customerId: string): 'pcs' | 'kg' | null {
  if (!hasTable(database, 'laundry_quota_txns')) return null;
  const grants = laundryQuotaGrants(database, customerId);
  if (grants.length === 0) return null;
  return grants.every(({ unit }) => unit === 'pcs') ? 'pcs' : 'kg';
}
