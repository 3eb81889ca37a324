import type { SaleCheckoutRequest } from '../pos/sale-check.ts';
import type { TestStore } from './test-store.ts';

let attempts = 0;

/** Sells goods for cash, unless the change says otherwise, and gives the sale with the ids of its lines. */
export async function sell(
  { call, database }: TestStore,
  goods: readonly [variantId: string, qtyMilli: number][],
  change: Partial<SaleCheckoutRequest> = {},
) {
  const lines = goods.map(([variantId, qtyMilli], index) => ({ key: `${index}`, variantId, qtyMilli }));
  const { grandTotal } = await call.quoteCart({ lines, ...change });
  const sale = await call.postSale({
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

/** Everything that the device has stored, to see that a refusal left no trace. */
export const storedData = ({ database }: TestStore) =>
  database.contract.tables.map(({ name }) => [name, database.selectAll(`SELECT * FROM "${name}"`)]);
