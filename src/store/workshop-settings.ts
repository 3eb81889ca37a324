import * as v from 'valibot';
import { writeAuditLog } from '../core/audit.ts';
import { usualWarrantyDays, warrantyFooter } from '../core/config/store-presets.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateKeepingTime, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import type { WorkshopMode } from '../core/identity.ts';
import { listOf, orNull, section, wholeBetween } from '../core/json.ts';
import type { RequestContext } from '../core/request-context.ts';
import { readSetting, writeSetting } from '../core/settings.ts';
import { firstLetters } from '../core/texts.ts';

const settingKey = 'workshop';

const upTo = (most: number, usual: number) => wholeBetween(0, most, usual);

const reminder = (km: number, months: number) => section({ km: upTo(100_000, km), months: upTo(36, months) });
const warranty = (days: number, km: number) => section({ days: upTo(3650, days), km: upTo(100_000, km) });

const ids = v.fallback(
  v.pipe(
    listOf(v.pipe(v.string(), v.minLength(1), v.maxLength(60))),
    v.transform((found) => [...new Set(found)].slice(0, 500)),
  ),
  [],
);

const warrantyText = v.pipe(
  v.string(),
  v.trim(),
  v.nonEmpty(),
  v.transform((text) => firstLetters(text, 300)),
);

const workshopShape = v.pipe(
  v.object({
    mode: v.fallback(v.picklist(['MOTOR', 'CAR', 'BOTH']), 'MOTOR'),
    /** How many lifts there are. */
    bays: orNull(v.pipe(v.number(), v.integer(), v.minValue(0), v.maxValue(50))),
    /** How many photos to take of a vehicle that comes in. */
    intakePhotos: section({ MOTOR: upTo(6, 0), CAR: upTo(6, 4) }),
    /** How many photos an order may have. */
    maxPhotos: upTo(6, 6),
    /** When the next service is due; 0 leaves out the distance or the time. */
    reminder: section({ MOTOR: reminder(2000, 2), CAR: reminder(5000, 6) }),
    /** How long the workshop's own work is good for; 0 leaves out the time or the distance. */
    warranty: section({ MOTOR: warranty(usualWarrantyDays.MOTOR, 500), CAR: warranty(usualWarrantyDays.CAR, 1000) }),
    /** Customers mostly agree to the estimate at the counter. */
    approveInStore: orNull(v.boolean()),
    /** Papers name the mechanic. */
    showMechanic: v.fallback(v.boolean(), true),
    /** Customers see the photos on the page of their order. */
    photosOnLink: v.fallback(v.boolean(), true),
    warrantyTerms: v.fallback(warrantyText, 'Garansi berlaku untuk keluhan yang sama dengan membawa nota ini.'),
    /** How many visits earn a free one, none when 0; the services that count, or all; the most that it is worth. */
    stampCard: section({ every: upTo(100, 0), itemIds: ids, freeMaxValue: upTo(100_000_000, 0) }),
    /** Mechanics earn a commission on parts too. */
    commissionOnParts: v.fallback(v.boolean(), false),
    /** The variants of services whose price includes their parts. */
    fixedPricePackages: ids,
    /** What customers pay beforehand for parts that are ordered for them. */
    partDeposit: section({
      required: v.fallback(v.boolean(), false),
      percent: wholeBetween(1, 100, 50),
    }),
  }),
  v.transform(({ intakePhotos, ...settings }) => ({
    ...settings,
    bays: settings.bays ?? (settings.mode === 'MOTOR' ? 0 : 2),
    approveInStore: settings.approveInStore ?? settings.mode === 'MOTOR',
    intakePhotos: {
      MOTOR: Math.min(intakePhotos.MOTOR, settings.maxPhotos),
      CAR: Math.min(intakePhotos.CAR, settings.maxPhotos),
    },
  })),
);

/** How the workshop works, on all of its devices. */
export type WorkshopSettings = v.InferOutput<typeof workshopShape>;

export const workshopSettings = (database: AppDatabase): WorkshopSettings =>
  readSetting(database, settingKey, workshopShape);

/** "Lift 1" and so on. */
export const workshopBays = ({ bays }: WorkshopSettings): string[] =>
  Array.from({ length: bays }, (_, index) => `Lift ${index + 1}`);

/** Changes what is given and leaves the rest, also what only other versions know. The mode brings more with it. */
export function saveWorkshopSettings(
  { database, session }: RequestContext,
  change: Partial<Omit<WorkshopSettings, 'mode'>>,
): void {
  runInTransaction(database, () => {
    const wanted = v.parse(workshopShape, { ...readSetting(database, settingKey, v.looseObject({})), ...change });
    // Another phone may be setting the rest at this moment.
    const changed = Object.entries(wanted).filter(([name]) => name in change);
    noteSettingsChange(database, session.userId, storeWorkshopEntries(database, Object.fromEntries(changed)));
    if (change.warranty) promiseUsualWarranty(database, [wanted.mode, 'BOTH']);
  });
}

/** The usual words on receipts name the usual days only while they are true. What the owner has written there stays. */
export function promiseUsualWarranty(database: AppDatabase, replaced?: readonly WorkshopMode[]): void {
  const { mode, warranty } = workshopSettings(database);
  const isUsual = mode !== 'BOTH' && warranty[mode].days === usualWarrantyDays[mode];
  const receipt_footer = warrantyFooter(isUsual ? mode : 'BOTH');
  const others = (replaced ?? [mode]).map(warrantyFooter).filter((footer) => footer !== receipt_footer);
  // Where nobody decides anything now, the owner may have written other words since, on another phone.
  const update = replaced ? updateWhere : updateKeepingTime;
  update(database, 'business_profile', { receipt_footer }, 'receipt_footer IN (SELECT value FROM json_each(?))', [
    JSON.stringify(others),
  ]);
}

interface StoredChange {
  before: object;
  after: object;
}

/**
 * Stores these entries alone. Whoever has yet to choose between motorcycles and cars keeps the defaults that come with
 * that choice.
 */
export function storeWorkshopEntries(database: AppDatabase, entries: Partial<WorkshopSettings>): StoredChange {
  const before = readSetting(database, settingKey, v.looseObject({}));
  const after = { ...before, ...entries };
  writeSetting(database, settingKey, after);
  return { before, after };
}

export const noteSettingsChange = (database: AppDatabase, userId: string, change: StoredChange): void =>
  writeAuditLog(database, userId, 'UPDATE', 'settings', { entityId: settingKey, ...change });
