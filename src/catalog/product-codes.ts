import type { AppDatabase } from '../core/database/database.ts';
import { invalidError } from '../core/errors.ts';
import { liveVariant } from './product-records.ts';

/** A SKU and a barcode may be alike; each is unique among its own kind. */
interface ProductCodes {
  sku: string | null;
  barcode: string | null;
}

export const codeLengthRule = 'SKU / barcode maksimal 40 karakter';
export const isCodeTooLong = (code: string | null): boolean => code !== null && code.length > 40;

export function requireDistinctCodes(products: readonly ProductCodes[]): void {
  const seen = new Set<string>();
  for (const { sku, barcode } of products) {
    for (const code of [sku && `SKU "${sku}"`, barcode && `Barcode "${barcode}"`]) {
      if (!code) continue;
      if (seen.has(code)) throw invalidError(`${code} dipakai lebih dari sekali`);
      seen.add(code);
    }
  }
}

const ofOthers = `${liveVariant} AND v.id NOT IN (SELECT value FROM json_each(?))`;

const ofOwn = 'IN (SELECT value FROM json_each(?1))';
const ownCodes = {
  SKU: `SELECT sku AS code FROM item_variants WHERE id ${ofOwn}`,
  Barcode: `SELECT barcode AS code FROM item_variants WHERE id ${ofOwn}
    UNION ALL SELECT barcode FROM variant_units WHERE variant_id ${ofOwn} AND deleted_at IS NULL`,
} as const;

/** What variants have already, they keep: two phones may have scanned the same goods in apart. */
const isNewCode = (
  database: AppDatabase,
  kind: keyof typeof ownCodes,
  code: string | null,
  ownVariantIds: readonly string[],
): boolean =>
  database.selectOne(`SELECT 1 FROM (${ownCodes[kind]}) WHERE code = ?2`, [JSON.stringify(ownVariantIds), code]) ===
  null;

/** Refuses new codes that a variant other than these own ones already has. */
export function requireFreeCodes(
  database: AppDatabase,
  products: readonly ProductCodes[],
  ownVariantIds: readonly string[],
): void {
  for (const { sku } of products) {
    if (isNewCode(database, 'SKU', sku, ownVariantIds)) {
      requireUnusedByVariants(database, 'SKU', sku, ownVariantIds, 'sku');
    }
  }
  for (const { barcode } of products) requireFreeBarcode(database, barcode, ownVariantIds, 'barcode');
}

/** A barcode names one thing in the whole store, be it a variant or a unit such as its box. */
export function requireFreeBarcode(
  database: AppDatabase,
  barcode: string | null,
  ownVariantIds: readonly string[],
  field: string,
): void {
  if (!isNewCode(database, 'Barcode', barcode, ownVariantIds)) return;
  requireUnusedByVariants(database, 'Barcode', barcode, ownVariantIds, field);
  const user = database.selectOne<{ unit_code: string; item_name: string }>(
    `SELECT u.code AS unit_code, i.name AS item_name
     FROM variant_units vu
       JOIN units u ON u.id = vu.unit_id
       JOIN item_variants v ON v.id = vu.variant_id
       JOIN items i ON i.id = v.item_id
     WHERE vu.barcode = ? AND vu.deleted_at IS NULL AND ${ofOthers} LIMIT 1`,
    [barcode, JSON.stringify(ownVariantIds)],
  );
  if (user) {
    throw invalidError(`Barcode "${barcode}" sudah dipakai satuan ${user.unit_code} produk "${user.item_name}"`, field);
  }
}

/** A code that is null equals none, so it is always free. */
function requireUnusedByVariants(
  database: AppDatabase,
  kind: 'SKU' | 'Barcode',
  code: string | null,
  ownVariantIds: readonly string[],
  field: string,
): void {
  const user = database.selectOne<{ name: string }>(
    `SELECT i.name FROM item_variants v JOIN items i ON i.id = v.item_id
     WHERE v.${kind === 'SKU' ? 'sku' : 'barcode'} = ? AND ${ofOthers} LIMIT 1`,
    [code, JSON.stringify(ownVariantIds)],
  );
  if (user) throw invalidError(`${kind} "${code}" sudah dipakai oleh produk "${user.name}"`, field);
}
