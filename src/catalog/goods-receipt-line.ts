/** A unit in which a variant is bought. */
export interface PurchaseUnitEntry {
  id: string;
  code: string;
  /** Thousandths of the base unit in one such unit. */
  factorMilli: number;
}

/** One kind of goods that a supplier has brought, as the receipt's form holds it. */
export interface GoodsReceiptFormLine {
  variantId: string;
  label: string;
  trackLot: boolean;
  lotNumber: string;
  lotExpiry: string | null;
  baseUnitCode: string | null;
  purchaseUnits: PurchaseUnitEntry[];
  /** The purchase unit that the quantities and the cost are meant in; null is the base unit. */
  unitId: string | null;
  qtyMilli: number;
  damagedQtyMilli: number;
  unitCost: number;
  /** A cost that somebody typed is never proposed anew. */
  costSetByHand: boolean;
}

export const selectedPurchaseUnit = ({
  purchaseUnits,
  unitId,
}: Pick<GoodsReceiptFormLine, 'purchaseUnits' | 'unitId'>): PurchaseUnitEntry | null =>
  purchaseUnits.find(({ id }) => id === unitId) ?? null;
