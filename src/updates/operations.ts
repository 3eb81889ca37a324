import { forAnybody } from '../core/door.ts';
import { backUpBeforeUpdate } from './backup-before-update.ts';
import { readUpdatePrefs, saveUpdatePrefs } from './update-prefs.ts';

export const operations = {
  // An app that is no longer supported lets nobody sign in until it is updated.
  ...forAnybody({ backUpBeforeUpdate, readUpdatePrefs, saveUpdatePrefs }),
};
