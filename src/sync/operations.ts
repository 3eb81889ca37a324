import { forAnybody, forRight, forSignedIn } from '../core/door.ts';
import { comeBackByCode, isStoreOnServer, reopenStore } from './come-back.ts';
import { disableSync, enableSync } from './enable-sync.ts';
import { loadLastMessageError } from './last-message-error.ts';
import { loadPushKey, sendPushToken } from './push-token.ts';
import { loadStoreDevices, makeJoinCode, removeStoreDevice } from './store-devices.ts';
import { loadLongUnsent, loadSyncStatus, watchSync } from './sync-run.ts';
import { loadMessageCounts, resendFailedMessages } from './whatsapp-relay.ts';
import { loadWhatsAppSettings, saveWhatsAppSettings } from './whatsapp-settings.ts';

export const operations = {
  ...forAnybody({ loadSyncStatus, syncNow: watchSync }),
  ...forSignedIn({
    loadLastMessageError,
    loadLongUnsent,
    loadMessageCounts,
    loadPushKey,
    loadWhatsAppSettings,
    sendPushToken,
  }),
  ...forRight('settings.manage', { resendFailedMessages, saveWhatsAppSettings }),
  ...forRight('sync.manage', {
    comeBackByCode,
    disableSync,
    enableSync,
    isStoreOnServer,
    loadStoreDevices,
    makeJoinCode,
    removeStoreDevice,
    reopenStore,
  }),
};
