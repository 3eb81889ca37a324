import { keepDrawerCheckpoints } from '../cash/drawer-checkpoints.ts';
import { variantTexts } from '../catalog/catalog-indexes.ts';
import { checkpointWhenIdle } from '../core/database/checkpoint.ts';
import { fillTextIndexes } from '../core/database/text-index.ts';
import { forgetOldDrafts } from '../core/drafts.ts';
import type { LongWork } from '../core/long-work.ts';
import { clearAwayPhotos, sendNewPhotos } from '../core/photos/photo-housekeeping.ts';
import { cleanOldPhotos } from '../core/photos/photo-store.ts';
import type { AppServices } from '../core/services.ts';
import { autoMergeCustomers } from '../customers/auto-merge.ts';
import { customerTexts } from '../customers/customer-indexes.ts';
import { runBirthdayRewards, runDailyLoyalty } from '../customers/loyalty/daily-loyalty.ts';
import { backUpDaily } from '../data_io/backup/daily-backup.ts';
import { publishNowAndThen, publishWhenDue } from '../directory/publishing/publish-profile.ts';
import { findUnsentReceipts, sendUnsentReceipts } from '../finance/expense-receipts.ts';
import { runDailyReport } from '../reports/send-daily-mail.ts';
import { orderTexts } from '../service_orders/order-indexes.ts';
import { vehicleTexts } from '../service_orders/vehicles/vehicle-indexes.ts';
import { promiseUsualWarranty } from '../store/workshop-settings.ts';
import { reportWhenDue } from '../support/device-report.ts';
import { pushContacts } from '../support/push-contacts.ts';
import { checkSupportReplies, checkSupportWhenDue } from '../support/refresh-tickets.ts';
import { forgetLongExchanged } from '../sync/exchanged-rows.ts';
import { forgetOldPartChanges } from '../sync/part-changes.ts';
import { syncInBackground } from '../sync/sync-run.ts';
import { runWhatsAppRelay } from '../sync/whatsapp-relay.ts';
import { runServiceReminders } from '../workshop/send-reminder.ts';
import { photoKinds } from './photo-kinds.ts';
import { warmUpHome } from './warm-up-home.ts';

export interface Job {
  /** How long the job leaves the device to the user first. A second when missing: until then the first screen is there. */
  afterSeconds?: number;
  /** Left out for what is done once after each start. */
  everySeconds?: number;
  /** Also whenever somebody comes back to the app. */
  onReturn?: boolean;
  /** Also whenever somebody turns to another app, even if the job is only for who looks at this one. */
  onLeave?: boolean;
  /** Waits while nobody looks at the app. */
  onlyInView?: boolean;
  run: (services: AppServices) => void | Promise<void> | LongWork<void>;
}

const textIndexes = [variantTexts, customerTexts, orderTexts, vehicleTexts];

/** What the app does by itself once the store is open. A run that fails is noted, and the next one comes in its time. */
export const jobs: readonly Job[] = [
  { run: warmUpHome },
  { everySeconds: 60, run: ({ errorLog }) => errorLog.persistErrorLog() },
  // Whoever gets a link in a chat may open it before anybody comes back to the app.
  { afterSeconds: 3, everySeconds: 30, onReturn: true, onLeave: true, onlyInView: true, run: syncInBackground },
  { everySeconds: 15, onlyInView: true, run: runWhatsAppRelay },
  { afterSeconds: 5, run: ({ database }) => void autoMergeCustomers(database, { full: true }) },
  // Where an earlier version has changed the warranty.
  { afterSeconds: 5, run: ({ database }) => promiseUsualWarranty(database) },
  { afterSeconds: 5, run: ({ database }) => fillTextIndexes(database, textIndexes) },
  { afterSeconds: 10, everySeconds: 60, run: ({ database }) => checkpointWhenIdle(database) },
  { everySeconds: 10 * 60, run: ({ database }) => keepDrawerCheckpoints(database) },
  { everySeconds: 60, run: runDailyLoyalty },
  { everySeconds: 10 * 60, run: runBirthdayRewards },
  { everySeconds: 60, run: runServiceReminders },
  { afterSeconds: 20, everySeconds: 60, run: (services) => sendNewPhotos(services, photoKinds) },
  { afterSeconds: 10, run: findUnsentReceipts },
  { afterSeconds: 20, everySeconds: 60, run: sendUnsentReceipts },
  { everySeconds: 10 * 60, run: (services) => clearAwayPhotos(services, photoKinds) },
  { everySeconds: 60 * 60, onReturn: true, run: runDailyReport },
  { afterSeconds: 30, everySeconds: 60 * 60, onReturn: true, run: backUpDaily },
  { afterSeconds: 30, everySeconds: 60 * 60, onReturn: true, run: pushContacts },
  { afterSeconds: 60, everySeconds: 60, onlyInView: true, run: reportWhenDue },
  { afterSeconds: 8, onReturn: true, run: checkSupportReplies },
  { afterSeconds: 60, everySeconds: 60, run: checkSupportWhenDue },
  { afterSeconds: 10, everySeconds: 60 * 60, onReturn: true, run: publishNowAndThen },
  { everySeconds: 60, run: publishWhenDue },
  { everySeconds: 24 * 60 * 60, run: (services) => cleanOldPhotos(services, photoKinds) },
  { everySeconds: 24 * 60 * 60, run: ({ database }) => forgetOldDrafts(database) },
  { everySeconds: 24 * 60 * 60, run: ({ database }) => forgetOldPartChanges(database) },
  { everySeconds: 24 * 60 * 60, run: ({ database }) => forgetLongExchanged(database) },
];
