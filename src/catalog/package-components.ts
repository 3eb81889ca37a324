import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { savePairs } from '../core/database/pairs.ts';
import { updateWhere } from '../core/database/rows.ts';
import { invalidError } from '../core/errors.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { refreshCompositeCost } from '../inventory/ledger.ts';
import { isInPiecesSql, requireWhole } from '../inventory/whole-units.ts';
import { isStockedGood, liveVariant } from './product-records.ts';
import type { ProductSave } from './product-writes.ts';

/** One kind of goods in a package. */
export interface BundleComponent {
  componentVariantId: string;
  /** For one package. */
  qtyMilli: number;
}

export interface ComponentWithStock extends BundleComponent {
  name: string;
  /** At the current outlet. */
  onHandMilli: number;
  unitCode: string | null;
}

export const loadComponentsWithStock = ({ database }: RequestContext, packageVariantId: string): ComponentWithStock[] =>
  database.selectAll(
    `SELECT c.component_variant_id AS componentVariantId, c.qty_milli AS qtyMilli, coalesce(i.name, '-') AS name,
       coalesce(l.on_hand_milli, 0) AS onHandMilli, u.code AS unitCode
     FROM item_components c
       LEFT JOIN item_variants v ON v.id = c.component_variant_id
       LEFT JOIN items i ON i.id = v.item_id
       LEFT JOIN units u ON u.id = i.unit_id
       LEFT JOIN stock_levels l ON l.variant_id = v.id AND l.location_id = ?
     WHERE c.parent_variant_id = ? AND c.deleted_at IS NULL ORDER BY c.rowid`,
    [currentLocationId(database), packageVariantId],
  );

const loadBundleComponents = (database: AppDatabase, packageVariantId: string): BundleComponent[] =>
  database.selectAll(
    'SELECT component_variant_id AS componentVariantId, qty_milli AS qtyMilli FROM item_components WHERE parent_variant_id = ? AND deleted_at IS NULL ORDER BY rowid',
    [packageVariantId],
  );

/** Gives a package its contents, or checks and keeps those that it has, and brings its cost up to date. */
export function savePackageComponents(
  { database, session }: ProductSave,
  packageVariantId: string,
  given?: readonly BundleComponent[],
): void {
  const before = loadBundleComponents(database, packageVariantId);
  const after = given ?? before;
  requireValidComponents(database, packageVariantId, after, before);
  if (!isSameContents(before, after)) {
    const parts = after.map(
      ({ componentVariantId, qtyMilli }) => [componentVariantId, { qty_milli: qtyMilli }] as const,
    );
    savePairs(database, 'item_components', packageVariantId, new Map(parts));
    writeAuditLog(database, session.userId, 'UPDATE', 'item_components', { entityId: packageVariantId, before, after });
  }
  refreshCompositeCost(database, packageVariantId);
}

const isSameContents = (stored: readonly BundleComponent[], given: readonly BundleComponent[]): boolean =>
  stored.length === given.length && given.every((component) => holds(stored, component));

const holds = (contents: readonly BundleComponent[], { componentVariantId, qtyMilli }: BundleComponent): boolean =>
  contents.some((twin) => twin.componentVariantId === componentVariantId && twin.qtyMilli === qtyMilli);

function requireValidComponents(
  database: AppDatabase,
  packageVariantId: string,
  components: readonly BundleComponent[],
  before: readonly BundleComponent[],
): void {
  if (components.length === 0) throw invalidError('Produk paket wajib punya minimal satu komponen', 'components');
  const seen = new Set<string>();
  for (const { componentVariantId, qtyMilli } of components) {
    if (qtyMilli < 1) throw invalidError('Jumlah komponen harus lebih dari 0');
    if (componentVariantId === packageVariantId) throw invalidError('Paket tidak bisa berisi dirinya sendiri');
    if (seen.has(componentVariantId)) throw invalidError('Komponen yang sama tercantum lebih dari sekali');
    seen.add(componentVariantId);
  }
  for (const [index, component] of components.entries()) {
    const { componentVariantId, qtyMilli } = component;
    const item = database.selectOne<{ name: string; item_type: string; isInPieces: boolean }>(
      `SELECT i.name, i.item_type, ${isInPiecesSql} AS isInPieces
       FROM item_variants v JOIN items i ON i.id = v.item_id LEFT JOIN units u ON u.id = i.unit_id
       WHERE v.id = ? AND ${liveVariant}`,
      [componentVariantId],
    );
    if (!item) throw invalidError('Komponen paket tidak ditemukan');
    if (!isStockedGood(item.item_type)) {
      throw invalidError(`Komponen "${item.name}" harus barang yang dilacak stoknya (bukan paket/jasa)`);
    }
    const isTyped = !holds(before, component);
    const message = `Jumlah ${item.name} harus bilangan bulat`;
    requireWhole(isTyped && item.isInPieces, qtyMilli, message, `components.${index}.qty`);
  }
}

const variantsOfItem = 'SELECT id FROM item_variants WHERE item_id = ?';

/** For an item that is no package any more. */
export function deletePackageComponents({ database, now }: ProductSave, itemId: string): void {
  const live = `parent_variant_id IN (${variantsOfItem}) AND deleted_at IS NULL`;
  updateWhere(database, 'item_components', { deleted_at: now }, live, [itemId]);
}

export const isUsedInPackage = (database: AppDatabase, itemId: string): boolean =>
  database.selectOne(
    `SELECT id FROM item_components WHERE component_variant_id IN (${variantsOfItem}) AND deleted_at IS NULL LIMIT 1`,
    [itemId],
  ) !== null;
