import { afterEach, expect, test } from 'vitest';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { writeSetting } from '../core/settings.ts';
import { resolveMergedCustomer } from '../customers/merged-customers.ts';
import { customerCreditBalance } from '../customers/store-credit.ts';
import { closeStores } from '../testing/open-stores.ts';
import { oneOf, seededRandom } from '../testing/seeded-random.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addOrder, addOrderLine, pickup } from '../testing/test-orders.ts';
import { addGoods } from '../testing/test-products.ts';
import { sell } from '../testing/test-sales.ts';
import type { TestStore } from '../testing/test-store.ts';

afterEach(closeStores);

/** `RUNS=200 FIRST=1000` looks further than every day's tests. */
const { RUNS: runs = 5, FIRST: first = 1 } = process.env;
const seeds = Array.from({ length: Number(runs) }, (_, run) => Number(first) + run);

/** Three phones that know of some vehicles, which stand ready and of which nobody has said whose they are. */
async function beginWith(orders: readonly string[]) {
  const devices = new SyncedDevices();
  const counter = await devices.begin();
  await devices.on(counter, (store) => {
    writeSetting(store.database, 'cash', { mode: 'NO_SHIFT' });
    for (const name of ['siti', 'budi']) addCustomer(store, name, { id: name });
    for (const id of orders) {
      addOrder(store, { id, number: id, status: 'READY' });
      addOrderLine(store, id, { unit_price: 80_000 });
    }
  });
  await devices.sync(counter);
  const office = await devices.join();
  await devices.join();
  return { devices, counter, office };
}

/** Both cashiers write the same person down. */
async function nameTono({ call }: TestStore, order: string): Promise<void> {
  const tono = await call.customers.createCustomer({ name: 'Tono', phone: '081234567890' });
  await call.serviceOrders.changeOrderCustomer(order, tono);
}

test('a deposit is spent once, though one phone names the customer while another hands the vehicle over', async () => {
  const { devices, counter, office } = await beginWith(['order']);
  const deposit = { amount: 50_000, method: 'CASH' };
  await devices.on(counter, ({ call }) => call.serviceOrders.receiveDownPayment('order', deposit));
  await devices.meet();
  for (const device of devices.all) device.isOnline = false;
  await devices.on(office, ({ call }) => call.serviceOrders.changeOrderCustomer('order', 'siti'));
  const handOver = () => devices.on(counter, ({ call }) => call.serviceOrders.pickUpOrder('order', pickup(30_000)));
  const paid = await handOver();
  await devices.meet();
  for (const { store } of devices.all) expect(customerCreditBalance(store.database, 'siti')).toBe(0);

  // Where that was a mistake, the deposit pays again, also before anybody else has heard of it.
  counter.isOnline = false;
  await devices.on(counter, ({ call }) => call.sales.voidSale(String(paid?.sale?.saleId), 'Salah order'));
  expect(await handOver()).toMatchObject({ sale: { grandTotal: 80_000, dueAmount: 0 } });
});

test('what a former customer has spent of a deposit is neither missing to them nor there again', async () => {
  const { devices, counter } = await beginWith(['order']);
  await devices.on(counter, async (store) => {
    const { serviceOrders, sales } = store.call;
    await serviceOrders.changeOrderCustomer('order', 'siti');
    await serviceOrders.receiveDownPayment('order', { amount: 100_000, method: 'CASH' });
    const { sale } = await serviceOrders.pickUpOrder('order', pickup(0, { excessMethod: 'STORE_CREDIT' }));
    const payments = [{ method: 'STORE_CREDIT', amount: 20_000 }] as const;
    await sell(store, [[addGoods(store, { sellPrice: 20_000 }), 1000]], { customerId: 'siti', payments });
    await sales.voidSale(String(sale?.saleId), 'Salah pelanggan');
    await serviceOrders.changeOrderCustomer('order', 'budi');
  });
  await devices.meet();
  const balances = ['siti', 'budi'].map((id) => customerCreditBalance(counter.store.database, id));
  expect(balances).toEqual([0, 80_000]);
});

test('a balance that an earlier version has left is what people have gone by since', async () => {
  const { devices, counter, office } = await beginWith(['order']);
  await devices.on(counter, ({ call }) =>
    call.serviceOrders.receiveDownPayment('order', { amount: 50_000, method: 'CASH' }),
  );
  await devices.meet();
  counter.isOnline = false;
  await devices.on(office, async ({ call, database }) => {
    await call.serviceOrders.changeOrderCustomer('order', 'siti');
    // As that version did.
    updateWhere(database, 'service_orders', { details_json: '{}' }, 'id = ?', ['order']);
  });
  await devices.on(counter, ({ call }) => call.serviceOrders.pickUpOrder('order', pickup(30_000)));
  await devices.meet();
  expect(customerCreditBalance(counter.store.database, 'siti')).toBe(50_000);
});

test('no customer owes a deposit that two phones have paid back, in whichever order it is heard of', async () => {
  const { devices, counter, office } = await beginWith(['order']);
  const deposit = { amount: 50_000, method: 'CASH' };
  await devices.on(counter, ({ call }) => call.serviceOrders.receiveDownPayment('order', deposit));
  await devices.meet();
  counter.isOnline = false;
  await devices.on(office, ({ call }) => call.serviceOrders.changeOrderCustomer('order', 'siti'));
  await devices.sync(office);
  office.isOnline = false;
  const cancellation = { reason: 'Tidak jadi', refundMethod: 'CASH', approval: null };
  for (const device of [office, counter]) {
    const paidBack = devices.on(device, ({ call }) => call.workshop.cancelWorkshopOrder('order', cancellation));
    expect(await paidBack).toBe(50_000);
  }
  counter.isOnline = true;
  await devices.sync(counter);
  await devices.meet();
  for (const { store } of devices.all) expect(customerCreditBalance(store.database, 'siti')).toBe(0);
});

/** What was paid beforehand for the orders of each customer and is left, by the money that was taken. */
function depositsLeft(database: AppDatabase): Map<string, number> {
  const left = new Map<string, number>();
  const add = (customerId: string, amount: number) => {
    const person = resolveMergedCustomer(database, customerId);
    left.set(person, (left.get(person) ?? 0) + amount);
  };
  const orders = database.selectAll<{ id: string; owner: string; held: number; payer: string | null; spent: number }>(
    `SELECT o.id, o.customer_id AS owner, s.customer_id AS payer,
       (SELECT total(iif(direction = 'IN', amount, -amount)) FROM account_transactions
        WHERE ref_type = 'service_order' AND ref_id = o.id) AS held,
       (SELECT total(amount) FROM payments WHERE sale_id = s.id AND method = 'STORE_CREDIT') AS spent
     FROM service_orders o LEFT JOIN sales s ON s.service_order_id = o.id AND s.status = 'COMPLETED'`,
  );
  const bookedByPeople = (orderId: string) =>
    database.selectAll<{ customer_id: string; amount: number }>(
      "SELECT * FROM customer_credits WHERE ref_type = 'service_order' AND ref_id = ? AND user_id IS NOT NULL",
      [orderId],
    );
  for (const { id, owner, held, payer, spent } of orders) {
    const used = Math.min(Math.max(0, held), spent);
    // Where two phones have paid it back, nobody is charged for that but whom they have booked it on.
    const shares = held < 0 ? bookedByPeople(id) : [{ customer_id: owner, amount: held - used }];
    for (const { customer_id, amount } of shares) add(customer_id, amount);
    // Somebody else may have paid the deposit back before it was spent.
    if (payer) add(payer, used - spent);
  }
  return left;
}

test.each(seeds)('a deposit lies in the balance of whose order it is: %i', async (seed) => {
  const random = seededRandom(seed);
  const orders = ['a', 'b', 'c'];
  const { devices } = await beginWith(orders);
  const works: ((store: TestStore, order: string) => unknown)[] = [
    ({ call }) => call.sync.syncNow(),
    ({ call }, order) => {
      const deposit = { amount: 10_000 * (1 + random(10)), method: oneOf(random, ['CASH', 'TRANSFER']) };
      return call.serviceOrders.receiveDownPayment(order, deposit);
    },
    ({ call }, order) => call.serviceOrders.changeOrderCustomer(order, oneOf(random, ['siti', 'budi'])),
    nameTono,
    ({ call }, order) => {
      const excessMethod = oneOf(random, ['CASH', 'STORE_CREDIT'] as const);
      return call.serviceOrders.pickUpOrder(order, pickup(80_000, { excessMethod }));
    },
    ({ call, database }) => {
      const sale = database.selectOne<{ id: string }>("SELECT id FROM sales WHERE status = 'COMPLETED'");
      return call.sales.voidSale(String(sale?.id), 'Salah input');
    },
    ({ call }, order) => {
      const cancellation = { reason: 'Tidak jadi', refundMethod: 'CASH', approval: null };
      return random(4) === 0 && call.workshop.cancelWorkshopOrder(order, cancellation);
    },
    ({ call }) => random(8) === 0 && call.customers.mergeWhenOnline('siti', 'budi'),
  ];
  for (let step = 0; step < 40; step++) {
    const device = oneOf(random, devices.all);
    device.isOnline = random(3) === 0;
    const [work, order] = [oneOf(random, works), oneOf(random, orders)];
    await devices.on(device, (store) => work(store, order));
  }
  await devices.meet();
  for (const { store } of devices.all) {
    const customers = store.database.selectAll<{ id: string }>('SELECT id FROM customers WHERE merged_into IS NULL');
    const left = depositsLeft(store.database);
    for (const { id } of customers) expect(customerCreditBalance(store.database, id)).toBe(left.get(id) ?? 0);
  }
});
