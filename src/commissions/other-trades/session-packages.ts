import * as v from 'valibot';
import type { AppDatabase } from '../../core/database/database.ts';
import { hasTable } from '../../core/database/rows.ts';
import { roundHalfAwayFromZero } from '../../core/formats.ts';
import { readSetting } from '../../core/settings.ts';

interface SessionPackage {
  id: string;
  saleVariantId: string;
  sellPrice: number;
  quotaMilli: number;
}

/** What customers have paid for visits that they bought beforehand, for who earns a commission when they come. */
export interface PackageCommissionBasis {
  packages: Map<string, SessionPackage>;
  /** The variants under which the packages are sold. */
  saleVariantIds: Set<string>;
  /** What a thousandth of a visit was worth, by sale and package: "sale|package". */
  unitValues: Map<string, number>;
}

const careShape = v.object({ packageCommission: v.fallback(v.picklist(['SALE', 'USE']), 'USE') });

/** Null where nobody sells such packages, or the commission is earned by selling them. */
export function packageCommissionBasis(database: AppDatabase): PackageCommissionBasis | null {
  if (!hasTable(database, 'laundry_packages')) return null;
  if (readSetting(database, 'care', careShape).packageCommission === 'SALE') return null;
  const packages = database.selectAll<SessionPackage>(
    `SELECT p.id, p.sale_variant_id AS saleVariantId, v.sell_price AS sellPrice, p.quota_milli AS quotaMilli
     FROM laundry_packages p JOIN item_variants v ON v.id = p.sale_variant_id
     WHERE p.unit = 'sesi' AND p.deleted_at IS NULL ORDER BY p.id`,
  );
  if (packages.length === 0) return null;
  const byId = new Map(packages.map((sold) => [sold.id, sold]));
  return {
    packages: byId,
    saleVariantIds: new Set(packages.map(({ saleVariantId }) => saleVariantId)),
    unitValues: unitValues(database, byId),
  };
}

interface PackageUse {
  saleId: string;
  packageId: string;
  usedMilli: number;
  /** Of the sale in which the customer bought these visits. */
  paid: number | null;
  grantedMilli: number | null;
}

/** One sale may use up visits that were bought at different prices: each counts by how much of it was used. */
function unitValues(database: AppDatabase, packages: PackageCommissionBasis['packages']): Map<string, number> {
  const uses = database.selectAll<PackageUse>(
    `SELECT u.ref_id AS saleId, u.package_id AS packageId, -u.qty_milli AS usedMilli,
       (SELECT sum(l.total - l.tax) FROM sale_items l
        WHERE l.sale_id = g.ref_id AND l.variant_id = p.sale_variant_id) AS paid,
       (SELECT sum(a.qty_milli) FROM laundry_quota_txns a WHERE a.kind = 'GRANT' AND a.ref_type = 'sale'
          AND a.ref_id = g.ref_id AND a.package_id = u.package_id) AS grantedMilli
     FROM laundry_quota_txns u JOIN laundry_packages p ON p.id = u.package_id AND p.unit = 'sesi'
       LEFT JOIN laundry_quota_txns g ON g.id = u.grant_id AND g.ref_type = 'sale'
     WHERE u.kind = 'USE' AND u.ref_type = 'sale' AND u.qty_milli < 0 ORDER BY u.ref_id, u.package_id, u.id`,
  );
  const used = new Map<string, { quantity: number; value: number }>();
  for (const { saleId, packageId, usedMilli, paid, grantedMilli } of uses) {
    const listed = packages.get(packageId);
    const listValue = listed && listed.quotaMilli >= 1 ? listed.sellPrice / listed.quotaMilli : 0;
    const value = paid !== null && grantedMilli !== null && grantedMilli >= 1 ? paid / grantedMilli : listValue;
    const key = `${saleId}|${packageId}`;
    const sum = used.get(key) ?? { quantity: 0, value: 0 };
    used.set(key, { quantity: sum.quantity + usedMilli, value: sum.value + value * usedMilli });
  }
  return new Map(Array.from(used, ([key, { quantity, value }]) => [key, value / quantity]));
}

const redemption = 'package:';

/** What a line is worth beyond its own price: a visit that was paid for beforehand costs nothing when it is used. */
export function redeemedValue(
  { packages, unitValues }: PackageCommissionBasis,
  { saleId, promotionId }: { saleId: string | null; promotionId: string | null },
  netQtyMilli: number,
): number {
  if (!promotionId?.startsWith(redemption)) return 0;
  const packageId = promotionId.slice(redemption.length);
  const unitValue = unitValues.get(`${saleId}|${packageId}`);
  if (unitValue !== undefined) return roundHalfAwayFromZero(unitValue * netQtyMilli);
  const listed = packages.get(packageId);
  return listed && listed.quotaMilli > 0
    ? roundHalfAwayFromZero((netQtyMilli * listed.sellPrice) / listed.quotaMilli)
    : 0;
}
