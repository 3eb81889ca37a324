import { expect, test } from 'vitest';
import { openWorkshop } from '../testing/test-store.ts';
import { requireBusinessProfile, writeSetting } from './settings.ts';
import { setSyncFlag } from './sync-settings.ts';

test('without a business profile there is nothing to work with', () => {
  const { context, database } = openWorkshop();
  expect(requireBusinessProfile(context).name).toBe('Bengkel Maju');
  database.execute('DELETE FROM business_profile');
  expect(() => requireBusinessProfile(context)).toThrow(
    expect.objectContaining({ code: 'SETUP_REQUIRED', message: 'Profil usaha belum diatur' }),
  );
});

test.each(['rusak', '7'])('the stored setting %s counts as missing, and support hears of it once', (json) => {
  const { database, services } = openWorkshop();
  writeSetting(database, 'server.access', {});
  database.execute("UPDATE settings SET value_json = ? WHERE key = 'server.access'", [json]);
  expect([services.serverAccess.apiToken(), services.serverAccess.apiToken()]).toEqual([null, null]);
  const message = 'unreadable JSON in settings server.access';
  expect(services.errorLog.recentErrors()).toMatchObject([{ message, count: 1 }]);
});

test('a damaged setting can be written over, also where other phones hear of it', () => {
  const { database } = openWorkshop();
  writeSetting(database, 'cash', 'rusak');
  database.execute("UPDATE settings SET value_json = '{' WHERE key = 'cash'");
  setSyncFlag(database, 'enabled', '1');
  writeSetting(database, 'cash', { mode: 'SHIFT' });
  expect(database.selectOne("SELECT value_json FROM settings WHERE key = 'cash'")).toEqual({
    value_json: '{"mode":"SHIFT"}',
  });
});
