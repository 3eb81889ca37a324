import { expect, test, vi } from 'vitest';
import { finishWork } from '../../core/long-work.ts';
import { loadUserSession } from '../../core/session.ts';
import { addStaff } from '../../testing/test-staff.ts';
import { openWorkshop } from '../../testing/test-store.ts';
import { backUpDaily, isBackupDue } from './daily-backup.ts';

test('a backup is due a day after the last, and when the last lies in the future', () => {
  const now = new Date('2026-03-07T12:00:00Z');
  const dueAfter = (last: string | null) => isBackupDue(last, now);
  expect(['2026-03-06T13:00:00Z', '2026-03-07T12:00:00Z'].map(dueAfter)).toEqual([false, false]);
  expect(['2026-03-06T12:00:00Z', '2027-03-07T12:00:00Z', 'soon', null].map(dueAfter)).toEqual([
    true,
    true,
    true,
    true,
  ]);
});

test('who can do something about it hears that the daily backup has failed for days, until one succeeds', async () => {
  const store = openWorkshop();
  const { services, call, backupFiles } = store;
  const troubleAfter = async (time: string) => {
    vi.setSystemTime(time);
    await finishWork(backUpDaily(services)).catch(() => undefined);
    return (await call.app.loadRootState()).backupTroubleSince;
  };
  const noRoom = vi.spyOn(backupFiles, 'create').mockRejectedValue(new Error('no room'));
  expect(await troubleAfter('2026-03-08T02:00:00Z')).toBeNull();
  expect(await troubleAfter('2026-03-10T02:00:00Z')).toBe('2026-03-08T02:00:00.000Z');
  const owner = services.session;
  services.session = loadUserSession(store.database, addStaff(store, 'Budi', 'CASHIER'));
  expect(await troubleAfter('2026-03-10T03:00:00Z')).toBeNull();
  services.session = owner;
  noRoom.mockRestore();
  expect(await troubleAfter('2026-03-10T04:00:00Z')).toBeNull();
});
