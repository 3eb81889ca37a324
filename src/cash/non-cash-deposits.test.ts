import { expect, test, vi } from 'vitest';
import { insertRow } from '../core/database/rows.ts';
import { currentLocationId } from '../core/location.ts';
import { nowIso } from '../core/time.ts';
import { addOutlet } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { addTables } from '../testing/test-tables.ts';
import { recordAccountTransaction } from './account-transactions.ts';
import { accountForPaymentMethod } from './cash-accounts.ts';

test("today's deposits by transfer are told apart from cash, other days and other outlets", async () => {
  vi.setSystemTime('2026-01-05T03:00:00Z');
  const store = openWorkshop();
  const { database } = store;
  const here = currentLocationId(database);
  const branch = addOutlet(store, 'Dago');
  const stamps = { created_at: nowIso(), updated_at: nowIso() };
  insertRow(database, 'customers', { id: 'tono', name: 'Tono', ...stamps });

  addTables(store, 'appointments');
  const takeDeposit = (id: string, location_id: string, method: string, amount: number, at = nowIso()) => {
    const isAppointment = id === 'appointment';
    if (isAppointment) {
      insertRow(database, 'appointments', { id, number: id, start_at: at, end_at: at, location_id, ...stamps });
    } else {
      const order = { id, number: id, kind: 'WORKSHOP', customer_id: 'tono', received_at: at };
      insertRow(database, 'service_orders', { ...order, location_id, ...stamps });
    }
    const refType = isAppointment ? 'appointment' : 'service_order';
    const credit = { id, customer_id: 'tono', at, amount, kind: 'DEPOSIT', created_at: at };
    insertRow(database, 'customer_credits', { ...credit, ref_type: refType, ref_id: id });
    const accountId = accountForPaymentMethod(database, method);
    const entry = { direction: 'IN', category: 'OTHER_IN', refType, refId: id } as const;
    recordAccountTransaction(database, { ...entry, accountId, amount, at });
  };
  takeDeposit('first', here, 'TRANSFER', 50_000);
  takeDeposit('second', here, 'TRANSFER', 20_000, '2026-01-04T21:00:00.000Z');
  takeDeposit('cash', here, 'CASH', 1);
  takeDeposit('yesterday', here, 'TRANSFER', 2, '2026-01-04T20:59:59.999Z');
  takeDeposit('elsewhere', branch, 'TRANSFER', 4);
  takeDeposit('appointment', branch, 'TRANSFER', 8);
  expect((await store.call.cash.loadDailyDrawerScreen()).nonCashDeposits).toMatchObject([
    { accountName: 'Rekening Bank', amount: 70_000, count: 2 },
  ]);
});
