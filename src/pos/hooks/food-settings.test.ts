import { expect, test } from 'vitest';
import { writeSetting } from '../../core/settings.ts';
import { openWorkshop } from '../../testing/test-store.ts';
import { loadFoodSettings, saveServiceChargeVariant } from './food-settings.ts';

test('what a device has set itself counts before what the store has, and that before what all tills have', () => {
  const { database } = openWorkshop();
  const usual = { serviceChargeVariantId: null, kitchenWarnMinutes: 10, kitchenLateMinutes: 20 };
  expect(loadFoodSettings(database)).toEqual({ ...usual, serviceChargeBps: 0, printTickets: true });
  writeSetting(database, 'pos', { serviceChargeBps: 500 });
  writeSetting(database, 'fnb', { printTickets: false, kitchenLateMinutes: 30.5 });
  expect(loadFoodSettings(database)).toEqual({
    ...{ ...usual, kitchenLateMinutes: 30 },
    serviceChargeBps: 500,
    printTickets: false,
  });
  writeSetting(database, 'fnb', { serviceChargeBps: 1000, printTickets: false });
  writeSetting(database, 'fnb.device', { printTickets: true });
  expect(loadFoodSettings(database)).toMatchObject({ serviceChargeBps: 1000, printTickets: true });
});

test('with the service charge the switch for tickets moves to the device, and minutes in the wrong order are refused', () => {
  const { database } = openWorkshop();
  const stored = () =>
    database
      .selectAll<{ value_json: string }>("SELECT value_json FROM settings WHERE key LIKE 'fnb%' ORDER BY key")
      .map(({ value_json }) => JSON.parse(value_json));
  writeSetting(database, 'fnb', { kitchenWarnMinutes: 20, printTickets: false, later: 1 });
  const before = stored();
  expect(() => saveServiceChargeVariant(database, 'charge')).toThrow('Batas merah harus lebih lama dari batas kuning');
  expect(stored()).toEqual(before);
  writeSetting(database, 'fnb', { kitchenWarnMinutes: 19, printTickets: false, later: 1 });
  expect(saveServiceChargeVariant(database, 'charge')).toMatchObject({ printTickets: false });
  expect(stored()).toEqual([
    { kitchenWarnMinutes: 19, later: 1, serviceChargeVariantId: 'charge' },
    { printTickets: false },
  ]);
});
