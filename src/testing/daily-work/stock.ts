/*
 * Random steps on stock: corrections, counts, transfers between outlets, deliveries and payments
 * to suppliers. Counts and transfers take several runs, and the status stored in their rows
 * decides what the next run does, so any device that has the row can carry on with it. Where an
 * outlet or a supplier is missing, a step adds it first; other missing rows make it fail with a
 * not-found error.
 */
import { uuidV7 } from '../../core/ids.ts';
import { clearManagedOutlet, manageOutlet } from '../../core/location.ts';
import { addSupplier, delivery } from '../test-purchases.ts';
import { addOutlet } from '../test-staff.ts';
import { isThere, some, thousands, type Work } from './work.ts';

/** Goods that are counted, moved and bought. */
export const stockWork: readonly Work[] = [
  function correctStock(store, random) {
    // The direction is drawn once because quantity and cost depend on it: an increase of 3000
    // carries a unit cost, a decrease of 3000 is sent as -3000 with a null cost.
    const isMore = random(2) === 0;
    return store.call.catalog.postStockAdjustment({
      variantId: some(store, random, 'item_variants').id,
      qtyMilli: isMore ? thousands(random, 5) : -thousands(random, 5),
      type: 'ADJUST',
      unitCost: isMore ? thousands(random, 50) : null,
      reason: 'Hitung ulang',
    });
  },
  async function countStock(store, random) {
    const { call, database } = store;
    const isCounting = isThere(store, 'stock_opnames', "status = 'DRAFT'");
    // The first run just starts a count. A later run finds the draft, fills in all its lines and
    // posts it.
    if (!isCounting) {
      return call.inventory.createStockOpname({ scope: 'ALL', categoryId: null, variantIds: [], note: '' });
    }
    const { id } = some(store, random, 'stock_opnames', "status = 'DRAFT'");
    const lines = database.selectAll<{ id: string }>('SELECT id FROM stock_opname_items WHERE opname_id = ?', [id]);
    // Awaited because the counts must be saved before the count is posted.
    await call.inventory.saveOpnameCounts(
      id,
      lines.map((line) => ({ lineId: line.id, countedMilli: thousands(random, 20) })),
    );
    return call.inventory.postStockOpname(id);
  },
  async function moveGoods(store, random) {
    const { call, database } = store;
    if (!isThere(store, 'locations', 'is_default = 0')) addOutlet(store, 'Bekasi');
    // One stage per run: with no transfer under way a run creates one, a draft is sent in two
    // draws of three or else cancelled, and a sent one is received.
    if (!isThere(store, 'stock_transfers', "status IN ('DRAFT', 'SENT')")) {
      const toId = some(store, random, 'locations', 'is_default = 0').id;
      const line = { variantId: some(store, random, 'item_variants').id, qtyMilli: thousands(random, 5) };
      return call.inventory.createStockTransfer({ toId, note: '', lines: [line] });
    }
    const { id, status, to_location_id } = some(store, random, 'stock_transfers', "status IN ('DRAFT', 'SENT')");
    if (status === 'DRAFT') {
      return random(3) > 0 ? call.inventory.sendStockTransfer(id) : call.inventory.cancelStockTransfer(id);
    }
    // The goods are received at their destination, so that outlet is managed for the length of the
    // call.
    manageOutlet(database, to_location_id);
    try {
      // The await matters: without it `finally` would clear the managed outlet while the receipt
      // is still running. It is cleared after a failure too, so later steps do not stay at the
      // wrong outlet.
      return await call.inventory.receiveStockTransfer(id, new Map(), 'NOTE');
    } finally {
      clearManagedOutlet(database);
    }
  },
  async function buyGoods(store, random) {
    if (!isThere(store, 'suppliers')) addSupplier(store, { name: 'PT Maju' });
    const supplierId = some(store, random, 'suppliers').id;
    const line = {
      variantId: some(store, random, 'item_variants').id,
      qtyMilli: thousands(random, 9),
      unitCost: thousands(random, 40),
    };
    // The new id makes this a separate receipt, and it is bought on credit, so no account is
    // given.
    const id = uuidV7();
    return store.call.purchasing.postGoodsReceipt(
      delivery(store, supplierId, [line], { id, paymentType: 'CREDIT', accountId: null }),
    );
  },
  function paySupplier(store, random) {
    const { id, amount, paid_amount } = some(store, random, 'payables', "status = 'OPEN'");
    const accountId = some(store, random, 'cash_accounts', "type = 'BANK'").id;
    return store.call.purchasing.recordPayablePayment({
      payableId: id,
      accountId,
      amount: 1 + random(amount - paid_amount),
      note: '',
    });
  },
];
