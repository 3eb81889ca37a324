import { forRight } from '../core/door.ts';
import { changeWorkshopDetails } from './change-details.ts';
import { loadIntakeDone } from './intake-done.ts';
import { loadIntakeStart } from './intake-start.ts';
import { loadKeyTag } from './key-tag.ts';
import { createPartFromOrder, expandServicePackage, loadLinePicker, miscLineVariant } from './line-picker.ts';
import { lookUpPlate } from './plate-lookup.ts';
import { noteReminderSent, sendServiceReminder } from './send-reminder.ts';
import { dueServiceReminders } from './service-reminders.ts';
import { postVehicleIntake } from './vehicle-intake.ts';
import { loadWorkOrder } from './work-order.ts';

/** What screens ask of this room. */
export const operations = {
  ...forRight('services.operate', {
    changeWorkshopDetails,
    dueServiceReminders,
    loadIntakeDone,
    loadIntakeStart,
    loadKeyTag,
    loadWorkOrder,
    lookUpPlate,
    noteReminderSent,
    postVehicleIntake,
    sendServiceReminder,
  }),
  ...forRight('catalog.view', { createPartFromOrder, expandServicePackage, loadLinePicker, miscLineVariant }),
};
