import { expect, test } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addCustomerCredit } from './store-credit.ts';

test('whose two records were merged one way here and the other way there goes on under the older one, with all their money', async () => {
  const devices = new SyncedDevices();
  const here = await devices.begin();
  for (const id of ['older', 'younger']) {
    await devices.on(here, (store) => {
      addCustomer(store, `Budi ${id}`, { id });
      addCustomerCredit(store.context, {
        customerId: id,
        amount: 40_000,
        kind: 'TOPUP',
        refType: 'import_opening',
        note: '',
      });
    });
  }
  await devices.sync(here);
  const there = await devices.join();
  const merge = (from: string, merged_into: string) => (store: typeof here.store) =>
    updateWhere(store.database, 'customers', { merged_into }, 'id = ?', [from]);
  await devices.on(here, merge('younger', 'older'));
  await devices.on(there, merge('older', 'younger'));
  await devices.meet();
  for (const { store } of devices.all) {
    expect(await store.call.customers.searchCustomers('budi', 30)).toMatchObject([{ id: 'older', credit: 80_000 }]);
  }
});
