import { runInTransaction } from '../core/database/transaction.ts';
import { invalidError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { offeredServices } from '../price_list/service-catalog.ts';
import {
  noteSettingsChange,
  storeWorkshopEntries,
  type WorkshopSettings,
  workshopSettings,
} from '../store/workshop-settings.ts';

type StampCard = WorkshopSettings['stampCard'];

export interface StampCardPage {
  stampCard: StampCard;
  /** What the outlet does, and may stamp. */
  services: { itemId: string; name: string }[];
}

export const loadStampCard = ({ database }: RequestContext): StampCardPage => ({
  stampCard: workshopSettings(database).stampCard,
  services: offeredServices(database),
});

export function saveStampCard({ database, session }: RequestContext, stampCard: StampCard): void {
  const { every, freeMaxValue } = stampCard;
  if (!Number.isInteger(every) || every < 0 || every > 100) {
    throw invalidError('Jumlah cap 0–100 (0 = kartu cap tidak dipakai)', 'every');
  }
  if (freeMaxValue < 0) throw invalidError('Nilai maksimal servis gratis tidak boleh negatif', 'freeMaxValue');
  runInTransaction(database, () =>
    noteSettingsChange(database, session.userId, storeWorkshopEntries(database, { stampCard })),
  );
}
