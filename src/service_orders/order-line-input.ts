import { liveVariant } from '../catalog/product-records.ts';
import { requireWholeUnits } from '../catalog/quantities.ts';
import { type VariantNames, variantDisplayName, variantNameColumns } from '../catalog/variant-rows.ts';
import { hasPermission } from '../core/access.ts';
import { permissions } from '../core/config/roles.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { AppError, invalidError } from '../core/errors.ts';
import { currentLocationId } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { isInPiecesSql } from '../inventory/whole-units.ts';
import { isFixedPricePackage, packageLabourPrice } from '../price_list/service-packages.ts';
import { serviceLinePricing } from '../price_list/service-price.ts';
import { requireUserExists } from '../staff/user-exists.ts';
import { catchAllVariantIds } from './catch-all-variants.ts';
import type { OrderLine } from './order-records.ts';

/** Work or goods on an order, as somebody asks for them. */
export interface OrderLineInput {
  /** Null for what only its description names. */
  variantId: string | null;
  /** May be empty for what the catalogue names. */
  description: string;
  qtyMilli: number;
  /** Null for what the catalogue asks. */
  unitPrice: number | null;
  staffUserId: string | null;
  /** A finding, to which the cashier gives its price later. */
  needsPrice: boolean;
  /** The package of which the line is a part. */
  packageVariantId: string | null;
  packageName: string | null;
}

/** The columns that people decide about. */
export type OrderLineEntry = Pick<
  OrderLine,
  | 'variant_id'
  | 'description'
  | 'qty_milli'
  | 'unit_price'
  | 'staff_user_id'
  | 'needs_price'
  | 'package_variant_id'
  | 'package_name'
> &
  Partial<Pick<OrderLine, 'no_mechanic'>>;

export interface LineTerms {
  /** The outlet that does the work. */
  locationId: string;
  /** The customer pays for having it sooner. */
  express?: boolean;
  /** The caller answers for prices and quantities. */
  trusted?: boolean;
}

/** Checks new lines against the catalogue and fills in what it knows of them. */
export const normalizeOrderLines = (
  context: RequestContext,
  inputs: readonly OrderLineInput[],
  terms: LineTerms,
): OrderLineEntry[] => inputs.map((input) => checkLine(context, input, terms, null));

/** Applies a change to a line. What stays as it was isn't judged again: the catalogue may have moved on since. */
export function changedOrderLine(
  context: RequestContext,
  stored: OrderLine,
  change: Partial<OrderLineInput>,
  terms: LineTerms,
): OrderLineEntry {
  const input: OrderLineInput = {
    variantId: stored.variant_id,
    description: stored.description,
    qtyMilli: stored.qty_milli,
    unitPrice: stored.unit_price,
    staffUserId: stored.staff_user_id,
    needsPrice: stored.needs_price === 1,
    packageVariantId: stored.package_variant_id,
    packageName: stored.package_name,
  };
  const entry = checkLine(context, { ...input, ...change }, terms, stored);
  // Who takes work from its mechanic means that it is nobody's.
  return change.staffUserId === undefined ? entry : { ...entry, no_mechanic: change.staffUserId === null ? 1 : 0 };
}

function checkLine(
  context: RequestContext,
  input: OrderLineInput,
  terms: LineTerms,
  stored: OrderLine | null,
): OrderLineEntry {
  const { database } = context;
  const { variantId, qtyMilli, staffUserId, packageVariantId } = input;
  if (qtyMilli < 1) throw invalidError('Jumlah harus lebih dari 0', 'quantity');
  if (staffUserId !== stored?.staff_user_id) requireUserExists(database, staffUserId);
  const isFree = variantId === null || catchAllVariantIds(database).has(variantId);
  const line = isFree ? freeLine(input) : catalogueLine(context, { ...input, variantId }, terms, stored);
  return {
    variant_id: variantId,
    qty_milli: qtyMilli,
    staff_user_id: staffUserId,
    needs_price: input.needsPrice && line.unit_price === 0 ? 1 : 0,
    package_variant_id: packageVariantId,
    package_name: input.packageName?.trim() || null,
    ...line,
  };
}

type CheckedGoods = Pick<OrderLine, 'description' | 'unit_price'> & Partial<Pick<OrderLine, 'qty_milli'>>;

function freeLine({ description, unitPrice }: OrderLineInput): CheckedGoods {
  if (description.trim() === '') throw invalidError('Keterangan baris bebas wajib diisi', 'description');
  return { description: description.trim(), unit_price: unitPrice ?? 0 };
}

function catalogueLine(
  context: RequestContext,
  input: OrderLineInput & { variantId: string },
  terms: LineTerms,
  stored: OrderLine | null,
): CheckedGoods {
  const { variantId, qtyMilli } = input;
  const known = stored?.variant_id === variantId && stored.qty_milli === qtyMilli ? stored : null;
  const goods = findGoods(context.database, variantId, terms);
  if (!known && !goods) throw invalidError('Produk / jasa tidak ditemukan di katalog');
  if (!known && goods?.available === false) {
    throw invalidError(`Layanan ${goods.name} tidak tersedia di cabang ini`);
  }
  // A package says how much it holds, and a phone of an older version may have said it in parts.
  const isTyped = !known && !terms.trusted && (stored !== null || input.packageVariantId === null);
  if (isTyped && goods?.isInPieces) requireWholeUnits(qtyMilli, goods.unitCode);
  const unitPrice = input.unitPrice ?? goods?.price ?? known?.unit_price ?? 0;
  if (unitPrice !== goods?.price) requirePriceRight(context, { ...input, unitPrice }, goods, terms, stored);
  return {
    description: input.description.trim() || (goods?.name ?? known?.description ?? ''),
    unit_price: unitPrice,
    qty_milli: known ? qtyMilli : Math.max(qtyMilli, goods?.minQtyMilli ?? 0),
  };
}

interface Goods {
  name: string;
  price: number;
  available: boolean;
  /** The least that is sold of a service. */
  minQtyMilli: number;
  unitCode: string | null;
  /** There are no parts of one. */
  isInPieces: boolean;
}

/** What the catalogue says today. Outlets have prices of their own for services alone. */
function findGoods(database: AppDatabase, variantId: string, { locationId, express }: LineTerms): Goods | null {
  const row = database.selectOne<
    VariantNames & Pick<Row<'items'>, 'item_type' | 'min_qty_milli'> & Pick<Goods, 'price' | 'unitCode' | 'isInPieces'>
  >(
    `SELECT ${variantNameColumns}, i.item_type, i.min_qty_milli, v.sell_price AS price, u.code AS unitCode,
       ${isInPiecesSql} AS isInPieces
     FROM item_variants v JOIN items i ON i.id = v.item_id LEFT JOIN units u ON u.id = i.unit_id
     WHERE v.id = ? AND ${liveVariant}`,
    [variantId],
  );
  if (!row) return null;
  const { unitCode, isInPieces } = row;
  const goods = { name: variantDisplayName(row), unitCode, isInPieces };
  if (row.item_type !== 'SERVICE') return { ...goods, price: row.price, available: true, minQtyMilli: 0 };
  const { available, price, expressPrice } = serviceLinePricing(database, variantId, locationId);
  return {
    ...goods,
    available,
    price: express ? (expressPrice ?? price) : price,
    minQtyMilli: row.min_qty_milli ?? 0,
  };
}

/** What such a line costs here now; null for what the catalogue doesn't know any more. */
export function cataloguePrice(database: AppDatabase, line: PricedGoods): number | null {
  const goods = findGoods(database, line.variantId, { locationId: currentLocationId(database) });
  return goods && priceInPackage(database, line, goods.price);
}

type PricedGoods = Pick<OrderLineInput, 'packageVariantId'> & { variantId: string };

/** A package with a fixed price leaves to the work what its parts don't take. */
const priceInPackage = (database: AppDatabase, { variantId, packageVariantId }: PricedGoods, price: number): number =>
  packageVariantId === variantId && isFixedPricePackage(database, variantId)
    ? packageLabourPrice(database, variantId, price)
    : price;

/** Only some may ask for another price than the catalogue. One that was allowed before isn't questioned again. */
function requirePriceRight(
  context: RequestContext,
  { variantId, unitPrice, packageVariantId }: OrderLineInput & { variantId: string },
  goods: Goods | null,
  { trusted }: LineTerms,
  stored: OrderLine | null,
): void {
  if (trusted || hasPermission(context, 'services.manage')) return;
  if (stored?.variant_id === variantId && stored.unit_price === unitPrice) return;
  const { database } = context;
  if (goods !== null && unitPrice === priceInPackage(database, { variantId, packageVariantId }, goods.price)) return;
  const right = permissions['services.manage'];
  throw new AppError('FORBIDDEN', `Mengubah harga jasa/part memerlukan hak "${right}"`);
}
