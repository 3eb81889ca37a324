import { expect, test } from 'vitest';
import { writeSetting } from '../core/settings.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { paymentSettings } from './payment-settings.ts';

test('a new store takes cash, transfer and QRIS, and checks what is not cash', () => {
  expect(paymentSettings(openWorkshop().database)).toEqual({
    enabledMethods: ['CASH', 'TRANSFER', 'QRIS_STATIC'],
    transferAccounts: [],
    qrisImagePath: null,
    requireVerification: true,
  });
});

test('stored settings are read with care', () => {
  const { database } = openWorkshop();
  writeSetting(database, 'payments', {
    enabledMethods: ['QRIS_STATIC', 'GIFT_CARD', 'BARTER', 'QRIS_STATIC'],
    transferAccounts: [{ bank: 'BCA', number: 123 }, 'BRI', null],
    requireVerification: false,
  });
  expect(paymentSettings(database)).toEqual({
    enabledMethods: ['CASH', 'QRIS_STATIC'],
    transferAccounts: [{ bank: 'BCA', number: '123', holder: '' }],
    qrisImagePath: null,
    requireVerification: false,
  });
});
