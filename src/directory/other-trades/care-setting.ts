/*
 * Describes the stored setting of a salon or spa and reads it in a form that can be used without
 * further checks. Each part has its own fallback, so one bad value costs that value and not the
 * whole setting.
 */
import * as v from 'valibot';
import type { AppDatabase } from '../../core/database/database.ts';
import { orUndefined, section, wholeBetween } from '../../core/json.ts';
import { readSetting } from '../../core/settings.ts';
import { oneOf, serviceCategories, someOf, textsUpTo } from './stored-values.ts';

/**
 * Services are read back in this order, whatever order was stored, and the first one with a type
 * leads to the group on the map.
 */
const careServices = [
  'HAIR',
  'SPA',
  'NAIL',
  'FACE',
  'LASH_BROW',
  'WAXING',
  'BODY',
  'POSTURE',
  'EAR',
  'MUA',
  'MEN',
] as const;
export type CareService = (typeof careServices)[number];

/**
 * Counted after blank and overlong names are gone: Junior, ' ', Senior, Master, Bos gives Junior,
 * Senior, Master.
 */
const maxLevels = 3;
const flag = orUndefined(v.boolean());

/**
 * Numbers out of range are dropped or replaced, not moved to the nearest limit: a deposit of
 * 10_001 is left open, and a tolerance of 121 minutes becomes 15.
 */
const careShape = v.object({
  serviceTypes: someOf(careServices),
  /** What the shop calls its beginners and its masters. */
  levels: v.fallback(
    v.pipe(
      textsUpTo(30),
      v.transform((levels) => levels.slice(0, maxLevels)),
    ),
    [],
  ),
  categories: serviceCategories(
    careServices,
    section({
      resourceKind: orUndefined(v.nullable(v.picklist(['ROOM', 'BED', 'CHAIR', 'TABLE']))),
      depositBps: orUndefined(v.pipe(v.number(), v.integer(), v.minValue(0), v.maxValue(10_000))),
      healthNote: flag,
      consent: flag,
      colorFormula: flag,
      photos: flag,
      event: flag,
      team: flag,
      walkIn: flag,
      homeVisit: flag,
      levelPrice: flag,
    }),
  ),
  lateToleranceMin: wholeBetween(0, 120, 15),
  staffMayBook: v.fallback(v.boolean(), false),
  home: oneOf(['AUTO', 'QUEUE', 'APPOINTMENTS'], 'AUTO'),
});

/** How a salon or spa works. Whatever is stored, the answer is complete. */
export const readCareSetting = (database: AppDatabase) => readSetting(database, 'care', careShape);
