import { beforeEach, expect, test, vi } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { writeSetting } from '../core/settings.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addDebtContact, addReceivable } from '../testing/test-debts.ts';
import { expectRefusals } from '../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';

let store: TestStore;
let tono: string;

beforeEach(() => {
  vi.setSystemTime('2026-03-10T10:00:00+07:00');
  store = openWorkshop();
  tono = addCustomer(store, 'Tono', { phone: '0812-3456-7890' });
});

const remind = (debt: string, inQuietHours = false) =>
  store.call.receivables.prepareReceivableReminder(debt, inQuietHours);
const notesOf = async (debt: string) =>
  (await store.call.receivables.getReceivableDetail(debt)).notes.map(({ note }) => note);

test.each([
  [null, ''],
  ['2026-03-10', ' yang akan jatuh tempo pada 10 Maret 2026'],
  ['2026-03-07', ' yang telah jatuh tempo pada 7 Maret 2026 (lewat 3 hari)'],
])('a customer is reminded of one debt (%s)', async (due_date, dueText) => {
  const debt = addReceivable(store, tono, { number: 'AR-1', due_date, paid_amount: 40_000 });
  expect(await remind(debt)).toEqual({
    message: `Halo Tono, kami dari Bengkel Maju ingin mengingatkan tagihan AR-1 dengan sisa Rp60.000${dueText}. Mohon dapat diselesaikan. Abaikan pesan ini jika sudah melakukan pembayaran. Terima kasih.`,
    phone: '0812-3456-7890',
  });
  expect(await notesOf(debt)).toEqual(['Pengingat WhatsApp dikirim ke 0812-3456-7890 (sisa Rp60.000)']);
});

test('who is in the debt book is written to by its rules', async () => {
  const { call, database } = store;
  const debt = addReceivable(store, tono, { note: 'Ganti oli' });
  await expect(call.receivables.shareCustomerDebtLink(tono)).rejects.toThrow('Kontak Zire Rizur tidak ditemukan');
  const contactId = addDebtContact(store, { customer_id: tono, nickname: 'Pak Tono' });
  await expect(call.receivables.shareCustomerDebtLink(tono)).rejects.toMatchObject({
    code: 'LINK_OFF',
    message: 'Tautan rincian belum aktif di Kovani POS ini.',
  });
  writeSetting(database, 'utang', { madeWith: false });

  vi.setSystemTime('2026-03-10T22:00:00+07:00');
  await expectRefusals(store, () => remind(debt), [['QUIET', 'Sekarang sudah malam. Kirim besok pagi?', () => 0]]);
  expect((await remind(debt, true)).message).toBe(
    [
      'Halo Pak Tono, ini pengingat dari Bengkel Maju.',
      'Sisa utang Rp100.000 (ganti oli, 10 Mar).',
      'Rincian bisa ditanyakan langsung ke Bengkel Maju.',
      'Abaikan bila sudah bayar. Terima kasih.',
    ].join('\n'),
  );
  expect(await notesOf(debt)).toEqual(['Pengingat WhatsApp dikirim ke 0812-3456-7890 (batas Zire Rizur)']);

  // Links and reminders go to the same person, under whichever record.
  const main = addCustomer(store, 'Tono');
  await call.customers.mergeWhenOnline(main, tono);
  updateWhere(database, 'utang_contacts', { track_code: 'Ab12' }, 'id = ?', [contactId]);
  await expect(call.receivables.shareCustomerDebtLink(main)).rejects.toMatchObject({ code: 'DAY_LIMIT' });
  vi.setSystemTime('2026-03-11T22:00:00+07:00');
  expect(await call.receivables.shareCustomerDebtLink(main)).toMatchObject({ whatsAppNumber: '6281234567890' });
  expect(database.selectAll('SELECT message, channel, status, ref_id FROM customer_reminders ORDER BY rowid')).toEqual([
    { message: 'Pengingat WA', channel: 'WA', status: 'SENT', ref_id: contactId },
    { message: 'Tautan rincian dibagikan', channel: 'WA', status: 'SENT', ref_id: contactId },
  ]);
});

test('without a number there is no reminder, but a link can go another way', async () => {
  const noNumber = 'Pelanggan belum memiliki nomor telepon/WhatsApp';
  const siti = addCustomer(store, 'Siti', { phone: '-' });
  const debt = addReceivable(store, siti);
  const refusals = (removeCause: () => unknown) =>
    expectRefusals(store, () => remind(debt), [['INVALID', noNumber, removeCause]]);
  await refusals(() => addDebtContact(store, { customer_id: siti, track_code: 'Ab12' }));
  await refusals(() => 0);
  expect(await store.call.receivables.shareCustomerDebtLink(siti)).toEqual({
    text: expect.stringContaining('/c/Ab12'),
    whatsAppNumber: null,
  });
  const paid = addReceivable(store, tono, { status: 'PAID' });
  await expect(remind(paid)).rejects.toThrow('Piutang sudah lunas atau dibatalkan');
});
