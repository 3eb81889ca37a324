/*
 * Random steps on people and settings. Adding a person and signing in go through the test helpers
 * and the store's calls, while the active flag and the settings are written straight to the
 * database.
 */
import * as v from 'valibot';
import { updateWhere } from '../../core/database/rows.ts';
import { readSetting, writeSetting } from '../../core/settings.ts';
import { oneOf } from '../seeded-random.ts';
import { addStaff } from '../test-staff.ts';
import { testPin } from '../test-store.ts';
import { isThere, some, type Work } from './work.ts';

/** People, and what the owner decides. */
export const staffWork: readonly Work[] = [
  function addPerson(store, random) {
    const name = oneOf(random, ['Budi', 'Cici', 'Dodi']);
    // There are three possible names, so a person who is already there is left alone instead of
    // being added twice.
    if (!isThere(store, 'users', `username = '${name.toLowerCase()}'`)) addStaff(store, name, 'CASHIER');
  },
  function signIn(store, random) {
    return store.call.staff.signIn(some(store, random, 'users').username, testPin);
  },
  function switchPersonOff(store, random) {
    // The user `ani` is left out, so this step does not switch that account off. The flag is drawn
    // as 0 or 1, so others can also be switched on again.
    const { id } = some(store, random, 'users', "username <> 'ani'");
    updateWhere(store.database, 'users', { active: random(2) }, 'id = ?', [id]);
  },
  function changeSetting({ database }, random) {
    const key = oneOf(random, ['crm.member', 'workshop'] as const);
    const settings = readSetting(database, key, v.record(v.string(), v.unknown()));
    // Keeps the other entries and replaces one: `{ one: 5, other: 8 }` can become `{ one: 42,
    // other: 8 }`. Two devices may thus change different entries of the same setting.
    writeSetting(database, key, { ...settings, [oneOf(random, ['one', 'other'])]: random(100) });
  },
];
