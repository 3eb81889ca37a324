import { expect, test } from 'vitest';
import type { WorkshopMode } from '../core/identity.ts';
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
