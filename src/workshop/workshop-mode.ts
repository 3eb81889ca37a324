import { warrantyFooter } from '../core/config/store-presets.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import type { WorkshopMode } from '../core/identity.ts';
import type { RequestContext } from '../core/request-context.ts';
import { seedDefaultWorkshopServices } from '../price_list/default-services.ts';
import { setLaundryPayment, workshopPayment } from '../service_orders/other-trades/laundry-payment.ts';
import { noteSettingsChange, storeWorkshopEntries } from '../store/workshop-settings.ts';
import { workshopModeLabels } from './mode-labels.ts';

/** Sets what the workshop takes in. One that has no services gets those that fit. */
export function setWorkshopMode(context: RequestContext, mode: WorkshopMode): void {
  const { database, session } = context;
  if (!Object.hasOwn(workshopModeLabels, mode)) throw invalidError('Jenis bengkel tidak valid');
  runInTransaction(database, () => {
    noteSettingsChange(database, session.userId, storeWorkshopEntries(database, { mode }));
    promiseUsualWarranty(database, mode);
    seedDefaultWorkshopServices(context);
    setLaundryPayment(context, workshopPayment);
  });
}

/** What the owner has written on the receipts stays. */
function promiseUsualWarranty(database: AppDatabase, mode: WorkshopMode): void {
  const usual = (['MOTOR', 'CAR', 'BOTH'] as const).filter((other) => other !== mode).map(warrantyFooter);
  const receipt_footer = warrantyFooter(mode);
  updateWhere(database, 'business_profile', { receipt_footer }, 'receipt_footer IN (?, ?)', usual);
}
