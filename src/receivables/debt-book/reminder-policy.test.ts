import { expect, test, vi } from 'vitest';
import { applyReminderPolicy, type DebtMessageAction, type ReminderContactState } from './reminder-policy.ts';

const contact: ReminderContactState = {
  displayName: 'Tono',
  kind: 'CUSTOMER',
  theyOwe: 50_000,
  remindOn: null,
  remindStoppedAt: null,
  disputedAt: null,
};
/** On a day of March 2026 in Jakarta. */
const on = (day: number, time: string) => `2026-03-${String(day).padStart(2, '0')}T${time}:00+07:00`;

const decide = (
  now: string,
  {
    sentAt = [],
    action = 'REMIND',
    ...state
  }: Partial<ReminderContactState> & { sentAt?: string[]; action?: DebtMessageAction },
) => {
  vi.setSystemTime(now);
  const refusal = applyReminderPolicy(action, { ...contact, ...state }, sentAt, new Date(now));
  return refusal && [refusal.code, refusal.message];
};

const morning = on(10, '10:00');
const everything = {
  theyOwe: 0,
  remindStoppedAt: morning,
  disputedAt: morning,
  remindOn: false,
  sentAt: [on(9, '21:30')],
};

test.each([
  [{}, null],
  [everything, ['NOTHING_DUE', 'Tidak ada sisa utang untuk diingatkan.']],
  [
    { ...everything, theyOwe: 1 },
    ['STOPPED', 'Tono meminta berhenti diingatkan. Anda masih bisa mencatat dan membagikan tautan.'],
  ],
  [
    { ...everything, theyOwe: 1, remindStoppedAt: null },
    ['DISPUTED', 'Tono menandai catatan Tidak sesuai. Bicarakan dulu, lalu tandai Sudah dibicarakan.'],
  ],
  [{ remindOn: false }, ['OFF', 'Pengingat WA untuk kontak ini mati. Nyalakan di halaman kontak.']],
  [{ kind: 'STAFF' }, ['OFF', 'Pengingat WA untuk karyawan mati. Nyalakan di halaman kontak bila perlu.']],
  [{ kind: 'STAFF', remindOn: true }, null],
  // A shared link only waits for the last message to be a day old.
  [
    { ...everything, action: 'SHARE_LINK' as const },
    ['DAY_LIMIT', 'Pesan terakhir ke Tono dikirim 9 Mar 21:30. Kirim lagi mulai 10 Mar 21:30.'],
  ],
])('what a contact wants decides (%o)', (state, expected) => {
  expect(decide(morning, state)).toEqual(expected);
});

const threeSent = [on(2, '10:00'), on(4, '10:00'), on(6, '10:00')];

test.each([
  [on(10, '20:59'), [], null],
  [on(10, '21:00'), [], ['QUIET', 'Sekarang sudah malam. Kirim besok pagi?']],
  [on(10, '06:59'), [], ['QUIET', 'Masih terlalu pagi. Kirim nanti pukul 08:00?']],
  [on(10, '07:00'), [], null],
  [on(10, '09:59'), [on(9, '10:00')], ['DAY_LIMIT', expect.stringContaining('Kirim lagi mulai 10 Mar 10:00.')]],
  [on(10, '10:00'), [on(9, '10:00')], null],
  [on(7, '11:00'), threeSent, ['WEEK_LIMIT', 'Sudah 3 pengingat dalam 7 hari. Kirim lagi mulai 9 Mar 10:00.']],
  [on(9, '10:00'), threeSent, null],
])('reminders keep their distance (%s)', (now, sentAt, expected) => {
  expect(decide(now, { sentAt })).toEqual(expected);
});

test('a link may be shared at night, and for the fourth time in a week', () => {
  expect(decide(on(8, '23:00'), { sentAt: threeSent, action: 'SHARE_LINK' })).toBeNull();
});
