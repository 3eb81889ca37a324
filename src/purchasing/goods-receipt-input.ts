import { fieldError, requireNotNegative } from './field-error.ts';

/** Paid at once out of an account, or owed to the supplier. */
export type PurchasePayment = 'CASH' | 'CREDIT';

/** What stands on the supplier's invoice: no tax, tax on top of the prices, or prices with tax. */
export interface PurchaseTax {
  mode: 'NONE' | 'EXCLUSIVE' | 'INCLUSIVE';
  rateBps: number;
}

/** What a delivery brought of one kind of goods. */
export interface GoodsReceiptLineInput {
  variantId: string;
  /** In the unit in which the goods came, what is damaged included. */
  qtyMilli: number;
  /** Of these: neither stocked nor paid. */
  damagedQtyMilli: number;
  /** For one such unit. */
  unitCost: number;
  /** The purchase unit; null is the base unit. */
  uomId: string | null;
  /** Null leaves the lot to the posting. */
  lots: GoodsReceiptLotInput[] | null;
}

export interface GoodsReceiptLotInput {
  lotNumber: string;
  expiresAt: string | null;
  /** In base units. */
  qtyMilli: number;
}

/** A delivery as it is previewed and posted. */
export interface GoodsReceiptInput {
  /** Made with the form: however often it is sent, the goods come in once. */
  id: string;
  supplierId: string;
  paymentType: PurchasePayment;
  lines: GoodsReceiptLineInput[];
  /** Pays a cash purchase, or the part of a credit purchase that is paid now. */
  accountId: string | null;
  /** Whose drawer that is, where several cashiers are on duty. */
  drawerId?: string | null;
  /** What had left the account for it already, as `findPaidBefore` gives it. */
  paidBeforeId?: string | null;
  /** Null takes the supplier's term. */
  dueDate: string | null;
  supplierInvoiceNo: string;
  discount: number;
  extraCost: number;
  note: string;
  tax: PurchaseTax | null;
  paidNow: number;
}

/** Refuses what no form sends by itself, in the order in which the fields are looked at. */
export function validateGoodsReceiptInput(input: GoodsReceiptInput): void {
  const { supplierId, discount, extraCost, paymentType, tax, lines } = input;
  if (supplierId === '') throw fieldError('supplierId', 'Pilih supplier');
  requireNotNegative('discount', discount);
  requireNotNegative('extraCost', extraCost);
  if (!['CASH', 'CREDIT'].includes(paymentType)) throw fieldError('paymentType', 'Jenis pembayaran tidak dikenal');
  if (tax && !isPossibleTax(tax)) throw fieldError('tax', 'PPN tidak valid');
  if (lines.length === 0) throw fieldError('lines', 'Tambahkan minimal satu barang');
  for (const [index, { variantId, qtyMilli, damagedQtyMilli, unitCost }] of lines.entries()) {
    if (variantId === '') {
      throw fieldError(`lines.${index}.variantId`, 'Too small: expected string to have >=1 characters');
    }
    requireNotNegative(`lines.${index}.qtyMilli`, qtyMilli);
    requireNotNegative(`lines.${index}.damagedQtyMilli`, damagedQtyMilli);
    requireNotNegative(`lines.${index}.unitCost`, unitCost);
  }
}

const isPossibleTax = ({ mode, rateBps }: PurchaseTax): boolean =>
  ['NONE', 'EXCLUSIVE', 'INCLUSIVE'].includes(mode) && rateBps >= 0 && rateBps <= 10_000;
