import { forAnybody, forRight } from '../core/door.ts';
import { disableSync, enableSync } from './enable-sync.ts';
import { loadStoreDevices, makeJoinCode } from './store-devices.ts';
import { loadSyncStatus, watchSync } from './sync-run.ts';

export const operations = {
  ...forAnybody({ loadSyncStatus, syncNow: watchSync }),
  ...forRight('sync.manage', { disableSync, enableSync, loadStoreDevices, makeJoinCode }),
};
