import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { savePairs } from '../core/database/pairs.ts';
import { fail, invalidError, notFoundError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { trimOrNull } from '../core/texts.ts';
import { requireWhole } from '../inventory/whole-units.ts';
import { codeLengthRule, isCodeTooLong, requireFreeBarcode } from './product-codes.ts';
import type { SingleProduct } from './product-input.ts';
import { findUnit } from './product-records.ts';
import type { ProductSave } from './product-writes.ts';

/** Another unit in which a variant is sold or bought, such as a box of 12. */
export interface VariantUnitEntry {
  id: string;
  unitId: string;
  code: string;
  name: string;
  /** Thousandths of the base unit in one such unit. */
  factorMilli: number;
  /** Null follows the base price. */
  sellPrice: number | null;
  barcode: string | null;
  forSale: boolean;
  forPurchase: boolean;
}

/** The other units of each variant, the smallest first. A variant without any has no entry. */
export function loadUnitsOfVariants(
  database: AppDatabase,
  variantIds: readonly string[],
): Map<string, VariantUnitEntry[]> {
  const rows = database.selectAll<
    Omit<VariantUnitEntry, 'forSale' | 'forPurchase'> & { variantId: string; forSale: number; forPurchase: number }
  >(
    `SELECT vu.variant_id AS variantId, vu.id, vu.unit_id AS unitId, u.code, u.name, vu.factor_milli AS factorMilli,
       vu.sell_price AS sellPrice, vu.barcode, vu.for_sale AS forSale, vu.for_purchase AS forPurchase
     FROM variant_units vu JOIN units u ON u.id = vu.unit_id
     WHERE vu.variant_id IN (SELECT value FROM json_each(?)) AND vu.deleted_at IS NULL
     ORDER BY vu.factor_milli, vu.rowid`,
    [JSON.stringify(variantIds)],
  );
  const units = new Map<string, VariantUnitEntry[]>();
  for (const { variantId, ...row } of rows) {
    const entry = { ...row, forSale: row.forSale === 1, forPurchase: row.forPurchase === 1 };
    const list = units.get(variantId);
    if (list) list.push(entry);
    else units.set(variantId, [entry]);
  }
  return units;
}

export const loadVariantUnits = ({ database }: RequestContext, variantId: string): VariantUnitEntry[] =>
  loadUnitsOfVariants(database, [variantId]).get(variantId) ?? [];

export interface VariantUnitInput {
  /** Null for a new one. */
  id: string | null;
  unitId: string;
  factorMilli: number;
  barcode: string | null;
  sellPrice: number | null;
}

/** Makes the list the variant's other units. What is missing from it is deleted. */
export function saveVariantUnits(
  save: ProductSave,
  variantId: string,
  typed: readonly VariantUnitInput[],
  product: SingleProduct,
): void {
  const { database, session } = save;
  const units = typed.map((unit) => ({ ...unit, barcode: trimOrNull(unit.barcode) }));
  const stored = loadVariantUnits(save, variantId);
  requireValidUnits(database, units, stored, product);
  units.forEach(({ barcode }, index) => {
    requireFreeBarcode(database, barcode, [variantId], `units.${index}.barcode`);
  });

  const saved = units.map(({ unitId, factorMilli, barcode, sellPrice }) => {
    const columns = { factor_milli: factorMilli, barcode, sell_price: sellPrice, for_sale: 1, for_purchase: 1 };
    return [unitId, columns] as const;
  });
  savePairs(database, 'variant_units', variantId, new Map(saved));

  const before = stored.map(unitSnapshot);
  const after = loadVariantUnits(save, variantId).map(unitSnapshot);
  if (JSON.stringify(before) !== JSON.stringify(after)) {
    writeAuditLog(database, session.userId, 'UPDATE', 'variant_units', { entityId: variantId, before, after });
  }
}

const unitSnapshot = ({ unitId, factorMilli, barcode, sellPrice, forSale, forPurchase }: VariantUnitEntry) => ({
  unitId,
  factorMilli,
  barcode,
  sellPrice,
  forSale,
  forPurchase,
});

function requireValidUnits(
  database: AppDatabase,
  units: readonly VariantUnitInput[],
  stored: readonly VariantUnitEntry[],
  product: SingleProduct,
): void {
  const comesInPieces = product.unitId !== null && findUnit(database, product.unitId)?.fractional === 0;
  const seenUnits = new Set<string>();
  const seenBarcodes = new Set([product.barcode]);
  for (const [index, { id, unitId, factorMilli, barcode, sellPrice }] of units.entries()) {
    const field = (name: string) => `units.${index}.${name}`;
    if (factorMilli < 1) throw invalidError('Isi konversi satuan', field('factor'));
    if (sellPrice !== null && sellPrice < 0) throw invalidError('Harga jual tidak boleh negatif', field('price'));
    if (isCodeTooLong(barcode)) throw invalidError(codeLengthRule, field('barcode'));
    const { code } = findUnit(database, unitId) ?? fail(notFoundError('Satuan'));
    if (unitId === product.unitId) {
      throw invalidError(`Satuan ${code} sudah menjadi satuan dasar produk`, field('unitId'));
    }
    if (seenUnits.has(unitId)) throw invalidError(`Satuan ${code} dipakai lebih dari sekali`, field('unitId'));
    if (factorMilli === 1000) {
      throw invalidError(`Konversi ${code} tidak boleh 1 (sama dengan satuan dasar)`, field('factor'));
    }
    const before = stored.find((unit) => unit.id === id);
    if (id !== null && !before) throw notFoundError('Satuan produk');
    const isTyped = factorMilli !== before?.factorMilli;
    requireWhole(isTyped && comesInPieces, factorMilli, `Isi ${code} harus bilangan bulat`, field('factor'));
    if (barcode !== null && seenBarcodes.has(barcode)) {
      throw invalidError(`Barcode "${barcode}" dipakai lebih dari sekali`, field('barcode'));
    }
    seenUnits.add(unitId);
    seenBarcodes.add(barcode);
  }
}
