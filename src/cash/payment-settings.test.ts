import { expect, test } from 'vitest';
import { writeSetting } from '../core/settings.ts';
import { expectRefusals } from '../testing/test-sales.ts';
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

test('a change keeps the rest, also what only other versions know', async () => {
  const { call, database } = openWorkshop();
  writeSetting(database, 'payments', { requireVerification: false, tips: true });
  await call.cash.updatePaymentSettings({ enabledMethods: [] });
  await call.cash.updatePaymentSettings({ transferAccounts: [{ bank: ' BCA ', number: ' 123 ', holder: ' ' }] });
  const stored = database.selectOne<{ value_json: string }>("SELECT value_json FROM settings WHERE key = 'payments'");
  expect(JSON.parse(stored?.value_json ?? '')).toEqual({
    enabledMethods: ['CASH'],
    transferAccounts: [{ bank: 'BCA', number: '123', holder: '' }],
    requireVerification: false,
    tips: true,
  });
});

test('accounts without bank or number, and an eleventh one, are refused', async () => {
  const store = openWorkshop();
  const accounts = Array.from({ length: 11 }, () => ({ bank: 'BCA', number: '1', holder: '' }));
  Object.assign(accounts[9] as object, { bank: ' ', number: '' });
  await expectRefusals(store, () => store.call.cash.updatePaymentSettings({ transferAccounts: accounts }), [
    ['VALIDATION', 'Paling banyak 10 rekening', () => accounts.pop()],
    ['VALIDATION', 'Nama bank wajib diisi', () => Object.assign(accounts[9] as object, { bank: 'BRI' })],
    ['VALIDATION', 'Nomor rekening wajib diisi', () => undefined],
  ]);
});
