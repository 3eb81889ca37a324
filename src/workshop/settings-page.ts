import type { RequestContext } from '../core/request-context.ts';
import { type WorkshopSettings, workshopSettings } from '../store/workshop-settings.ts';
import { whatsAppRelayActive } from '../sync/outgoing-messages.ts';
import { autoReminderOn } from './auto-reminder.ts';

export interface WorkshopSettingsPage {
  settings: WorkshopSettings;
  reminds: boolean;
  /** The store's own number can send messages. */
  canSendMessages: boolean;
}

export const loadWorkshopSettings = ({ database }: RequestContext): WorkshopSettingsPage => ({
  settings: workshopSettings(database),
  reminds: autoReminderOn(database),
  canSendMessages: whatsAppRelayActive(database),
});
