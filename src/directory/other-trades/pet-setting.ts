/*
 * Describes the stored setting of a pet shop and reads it with a usual value for whatever is
 * absent or senseless. The setting is cut into sections for sizes, vaccines, boarding and busy
 * days, and the values in them fall back one by one. Limits that belong together, such as the
 * sizes of one animal, are judged and replaced as a set.
 */
import * as v from 'valibot';
import type { AppDatabase } from '../../core/database/database.ts';
import { listOf, orUndefined, section, wholeBetween } from '../../core/json.ts';
import { readSetting } from '../../core/settings.ts';
import { compareText, firstLetters } from '../../core/texts.ts';
import { oneOf, serviceCategories, someOf, textsUpTo } from './stored-values.ts';

/**
 * Stored services come back in this order, so SHOP before GROOMING is read as GROOMING, SHOP.
 */
const petServices = ['GROOMING', 'BOARDING', 'DAYCARE', 'SHOP', 'TRANSPORT', 'HOME_GROOMING'] as const;
export type PetService = (typeof petServices)[number];

const flag = orUndefined(v.boolean());
/**
 * Whole grams, from 1 g to 200 kg.
 */
const weight = v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(200_000));

/** The highest weight of each size in grams. Limits that don't rise are useless, all of them. */
const sizeLimits = (usual: Readonly<Record<string, number>>) =>
  v.fallback(
    v.pipe(
      v.object(Object.fromEntries(Object.keys(usual).map((size) => [size, weight]))),
      v.check((limits) => {
        // The values stand in the order of the sizes in `usual`, not in that of the stored object,
        // so `usual` has to name the sizes from small to large.
        const weights = Object.values(limits);
        // Equal limits fail as well. With S 5000, M 4000, L 25_000 the check stops at M, and all
        // three usual limits come back, also for S and L.
        return weights.every((limit, index) => index === 0 || limit > (weights[index - 1] as number));
      }),
    ),
    usual,
  );

/** Of each group one vaccine is enough. */
const vaccineGroups = (usual: string[][]) =>
  v.fallback(
    v.pipe(
      listOf(textsUpTo(40)),
      v.transform((groups) => groups.filter((group) => group.length > 0).map((group) => [...new Set(group)])),
    ),
    usual,
  );

const time = v.fallback(v.pipe(v.string(), v.isoTime()), '12:00');
/**
 * The fixed width with the year first lets days be compared and sorted as plain text.
 */
const day = v.pipe(v.string(), v.regex(/^\d{4}-\d{2}-\d{2}$/));
/**
 * A long label is cut instead of refused. Trimming goes first, so that blanks in front don't use
 * up any of the 40 letters.
 */
const labelText = v.pipe(
  v.string(),
  v.transform((text) => firstLetters(text.trim(), 40)),
);
/**
 * Both days belong to the range, so one that begins and ends on the same day is valid. One that
 * runs backwards is left out, while the others in the list stay.
 */
const busyDays = v.pipe(
  v.object({ from: day, to: day, label: v.fallback(labelText, '') }),
  v.check(({ from, to }) => from <= to),
);

/**
 * Shares are in hundredths of a percent: the usual `rateBps` of 2500 is 25%, and its highest value
 * of 20_000 is 200%. A number outside its limits becomes the usual one, so 366 for `minDaysBefore`
 * gives 14. Busy days are sorted by their first day and then by their last.
 */
const petShape = v.object({
  serviceTypes: someOf(petServices),
  categories: serviceCategories(petServices, section({ petRequired: flag, petSizePrice: flag, vaccineRequired: flag })),
  sizes: section({ CAT: sizeLimits({ S: 4000, M: 6000 }), DOG: sizeLimits({ S: 5000, M: 10_000, L: 25_000 }) }),
  vaccines: section({
    required: section({
      CAT: vaccineGroups([['F3', 'F4'], ['RABIES']]),
      DOG: vaccineGroups([['DHPP'], ['RABIES']]),
    }),
    minDaysBefore: wholeBetween(0, 365, 14),
    forGrooming: v.fallback(v.boolean(), false),
  }),
  boarding: section({
    countMode: oneOf(['NIGHT', 'DAY'], 'NIGHT'),
    checkInTime: time,
    checkOutTime: time,
    graceMin: wholeBetween(0, 720, 60),
    lateHalfMaxHours: wholeBetween(0, 24, 6),
    earlyCheckIn: oneOf(['FREE', 'HALF'], 'FREE'),
    earlyLeaveCharged: v.fallback(v.boolean(), false),
    cancelDays: wholeBetween(0, 60, 3),
    depositBps: wholeBetween(0, 10_000, 0),
    shareKennel: v.fallback(v.boolean(), true),
    unclaimedDays: wholeBetween(1, 60, 7),
  }),
  peak: section({
    rateBps: wholeBetween(0, 20_000, 2500),
    depositBps: wholeBetween(0, 10_000, 5000),
    cancelDays: wholeBetween(0, 60, 7),
    ranges: v.fallback(
      v.pipe(
        listOf(busyDays),
        v.transform((ranges) => ranges.sort((a, b) => compareText(a.from + a.to, b.from + b.to))),
      ),
      [],
    ),
  }),
  staffSendUpdates: v.fallback(v.boolean(), true),
  home: oneOf(['AUTO', 'TODAY', 'APPOINTMENTS', 'CASHIER'], 'AUTO'),
});

/** How a pet shop works. Whatever is stored, the answer is complete. */
export const readPetSetting = (database: AppDatabase) => readSetting(database, 'pet', petShape);
