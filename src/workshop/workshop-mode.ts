import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import type { WorkshopMode } from '../core/identity.ts';
import type { RequestContext } from '../core/request-context.ts';
import { seedDefaultWorkshopServices } from '../price_list/default-services.ts';
import { setLaundryPayment, workshopPayment } from '../service_orders/other-trades/laundry-payment.ts';
import { noteSettingsChange, promiseUsualWarranty, storeWorkshopEntries } from '../store/workshop-settings.ts';
import { workshopModeLabels } from './mode-labels.ts';

/** Sets what the workshop takes in. One that has no services gets those that fit. */
export function setWorkshopMode(context: RequestContext, mode: WorkshopMode): void {
  const { database, session } = context;
  if (!Object.hasOwn(workshopModeLabels, mode)) throw invalidError('Jenis bengkel tidak valid');
  runInTransaction(database, () => {
    noteSettingsChange(database, session.userId, storeWorkshopEntries(database, { mode }));
    promiseUsualWarranty(database, ['MOTOR', 'CAR', 'BOTH']);
    seedDefaultWorkshopServices(context);
    setLaundryPayment(context, workshopPayment);
  });
}
