import { expect, test } from 'vitest';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';

test('shifts are offered once, with the first person who takes money besides the owner', async () => {
  const store = openWorkshop();
  const { call } = store;
  const advice = async () => (await call.cash.loadCashModeScreen()).staffAdvice;
  expect(await call.cash.staffShiftOffer(addStaff(store, 'Dedi', 'PETUGAS'))).toBeNull();
  expect(await advice()).toBeNull();

  const budi = addStaff(store, 'Budi', 'CASHIER');
  expect(await advice()).toBe('Ada 2 orang yang menerima uang. Shift membantu menghitung uang per orang.');
  const offer = {
    title: 'Budi sudah ditambahkan',
    text: 'Sekarang ada 2 orang yang bisa menerima uang di Bengkel Maju. Pakai shift supaya uang tiap orang dihitung sendiri-sendiri saat ganti jaga?',
  };
  const owner = store.context.session.userId;
  workAs(store, budi);
  expect(await call.cash.staffShiftOffer(budi)).toBeNull();
  workAs(store, owner);
  expect(await call.cash.staffShiftOffer(budi)).toEqual(offer);
  expect(await call.cash.staffShiftOffer(budi)).toBeNull();
});
