import type { GoodsReceiptInput, GoodsReceiptLineInput } from '../purchasing/goods-receipt-input.ts';
import type { SupplierInput } from '../purchasing/save-supplier.ts';
import { saveSupplier } from '../purchasing/save-supplier.ts';
import type { TestStore } from './test-store.ts';

/** A supplier of whom only the name is known, and what the change says. */
export const supplierInput = (change: Partial<SupplierInput> = {}): SupplierInput => ({
  code: '',
  name: 'PT Maju',
  contactName: '',
  phone: '',
  email: '',
  address: '',
  paymentTermDays: 0,
  notes: '',
  active: true,
  ...change,
});

export const addSupplier = ({ context }: TestStore, change: Partial<SupplierInput> = {}): string =>
  saveSupplier(context, supplierInput(change), null);

let receipts = 0;

/** Goods that come in and are paid at once out of the drawer, unless the change says otherwise. */
export function delivery(
  { database }: TestStore,
  supplierId: string,
  goods: readonly Partial<GoodsReceiptLineInput>[],
  change: Partial<GoodsReceiptInput> = {},
): GoodsReceiptInput {
  const drawer = database.selectOne("SELECT id FROM cash_accounts WHERE type = 'CASH_DRAWER'") as { id: string };
  return {
    id: `receipt-${++receipts}`,
    supplierId,
    paymentType: 'CASH',
    lines: goods.map((line) => ({
      variantId: '',
      qtyMilli: 1000,
      damagedQtyMilli: 0,
      unitCost: 0,
      uomId: null,
      lots: null,
      ...line,
    })),
    accountId: drawer.id,
    dueDate: null,
    supplierInvoiceNo: '',
    discount: 0,
    extraCost: 0,
    note: '',
    tax: null,
    paidNow: 0,
    ...change,
  };
}
