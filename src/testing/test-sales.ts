import { expect } from 'vitest';
import { quoteCart } from '../catalog/pricing/quote-cart.ts';
import { postSale } from '../pos/post-sale.ts';
import type { SaleCheckoutRequest } from '../pos/sale-check.ts';
import type { RefundRequest } from '../sales/refund-sale.ts';
import type { TestStore } from './test-store.ts';

export type TestSale = Awaited<ReturnType<typeof sell>>;

let attempts = 0;

/** Sells goods for cash, unless the change says otherwise, and gives the sale with the ids of its lines. */
export async function sell(
  { context, database }: TestStore,
  goods: readonly [variantId: string, qtyMilli: number][],
  change: Partial<SaleCheckoutRequest> = {},
) {
  const lines = goods.map(([variantId, qtyMilli], index) => ({ key: `${index}`, variantId, qtyMilli }));
  const { grandTotal } = quoteCart(context, { lines, ...change });
  const sale = postSale(context, {
    lines,
    payments: [{ method: 'CASH', amount: grandTotal }],
    idempotencyKey: `sale-${++attempts}`,
    allowPayLater: true,
    ...change,
  });
  const items = database.selectAll<{ id: string }>('SELECT id FROM sale_items WHERE sale_id = ? ORDER BY rowid', [
    sale.saleId,
  ]);
  return { ...sale, itemIds: items.map(({ id }) => id) };
}

/** Takes lines of a sale back for cash: their places in the sale, and how much of each. */
export const takeBack = (
  { call }: TestStore,
  { saleId, itemIds }: TestSale,
  returned: Readonly<Record<number, number>>,
  { restock = true, ...change }: Partial<RefundRequest> & { restock?: boolean } = {},
) =>
  call.sales.refundSale({
    saleId,
    items: Object.entries(returned).map(([line, qtyMilli]) => ({
      saleItemId: String(itemIds[Number(line)]),
      qtyMilli,
      restock,
    })),
    method: 'CASH',
    reason: 'Bocor',
    idempotencyKey: `refund-${++attempts}`,
    ...change,
  });

/** Everything that the device has stored, to see that a refusal left no trace. */
export const storedData = ({ database }: TestStore) =>
  database.contract.tables.map(({ name }) => [name, database.selectAll(`SELECT * FROM "${name}"`)]);

/** Goes from refusal to refusal in their order, removing the cause of each, and sees that none leaves a trace. */
export async function expectRefusals(
  store: TestStore,
  attempt: () => unknown,
  refusals: readonly [code: string, message: string, removeCause: () => unknown][],
): Promise<void> {
  for (const [code, message, removeCause] of refusals) {
    const before = storedData(store);
    await expect((async () => attempt())()).rejects.toMatchObject({ code, message });
    expect(storedData(store)).toEqual(before);
    await removeCause();
  }
}
