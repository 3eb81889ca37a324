import { expect, test } from 'vitest';
import { openWorkshop } from '../testing/test-store.ts';
import { requireBusinessProfile } from './settings.ts';

test('without a business profile there is nothing to work with', () => {
  const { context, database } = openWorkshop();
  expect(requireBusinessProfile(context).name).toBe('Bengkel Maju');
  database.execute('DELETE FROM business_profile');
  expect(() => requireBusinessProfile(context)).toThrow(
    expect.objectContaining({ code: 'SETUP_REQUIRED', message: 'Profil usaha belum diatur' }),
  );
});
