import { expect, test } from 'vitest';
import type { WorkshopMode } from '../core/identity.ts';
import { promiseUsualWarranty, storeWorkshopEntries } from '../store/workshop-settings.ts';
import { SyncedDevices } from '../testing/synced-devices.ts';
import { openWorkshop } from '../testing/test-store.ts';

test('receipts promise the warranty that is usual for the vehicles, until the owner writes something else', async () => {
  const { call } = openWorkshop();
  const footerFor = async (mode: WorkshopMode) => {
    await call.workshop.setWorkshopMode(mode);
    return (await call.store.loadBusinessProfile()).settings.receiptFooter;
  };
  expect(await footerFor('CAR')).toContain('Garansi servis 14 hari');
  expect(await footerFor('BOTH')).toContain('Garansi servis untuk keluhan yang sama.');
  expect(await footerFor('MOTOR')).toContain('Garansi servis 7 hari');
  await call.store.saveBusinessProfile({ receiptFooter: 'Garansi 3 hari' });
  expect(await footerFor('CAR')).toBe('Garansi 3 hari');
});

test('receipts name no days that the workshop has changed', async () => {
  const { call, database } = openWorkshop();
  const footer = async () => (await call.store.loadBusinessProfile()).settings.receiptFooter;
  const warranty = (motorDays: number) => ({ MOTOR: { days: motorDays, km: 0 }, CAR: { days: 14, km: 0 } });
  const withoutDays = 'Garansi servis untuk keluhan yang sama. Simpan struk ini.';
  await call.workshop.saveWorkshopSettings({ warranty: warranty(30) });
  expect(await footer()).toBe(withoutDays);
  await call.workshop.setWorkshopMode('CAR');
  expect(await footer()).toContain('14 hari');
  await call.workshop.setWorkshopMode('MOTOR');
  expect(await footer()).toBe(withoutDays);
  await call.workshop.saveWorkshopSettings({ warranty: warranty(7) });
  expect(await footer()).toContain('7 hari');

  // As a phone with an earlier version does it.
  storeWorkshopEntries(database, { warranty: warranty(30) });
  promiseUsualWarranty(database);
  expect(await footer()).toBe(withoutDays);
  // The days that the owner has taken out stay out.
  storeWorkshopEntries(database, { warranty: warranty(7) });
  promiseUsualWarranty(database);
  expect(await footer()).toBe(withoutDays);

  // Usual for cars, but here the owner has written them.
  const ownWords = 'Garansi servis 14 hari untuk keluhan yang sama. Simpan struk ini.';
  await call.store.saveBusinessProfile({ receiptFooter: ownWords });
  promiseUsualWarranty(database);
  await call.workshop.saveWorkshopSettings({ warranty: warranty(14) });
  promiseUsualWarranty(database);
  expect(await footer()).toBe(ownWords);
});

test('a phone that starts before it has heard what the owner wrote on receipts doesn’t undo it', async () => {
  const devices = new SyncedDevices();
  const owners = await devices.begin();
  const counter = await devices.join();
  const month = { days: 30, km: 0 };
  await devices.on(counter, ({ database }) =>
    storeWorkshopEntries(database, { warranty: { MOTOR: month, CAR: month } }),
  );
  await devices.on(owners, ({ call }) => call.store.saveBusinessProfile({ receiptFooter: 'Garansi 30 hari' }));
  await devices.on(counter, ({ database }) => promiseUsualWarranty(database));
  await devices.meet();
  const { settings } = await counter.store.call.store.loadBusinessProfile();
  expect(settings.receiptFooter).toBe('Garansi 30 hari');
});
