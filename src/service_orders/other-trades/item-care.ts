import * as v from 'valibot';
import type { AppDatabase } from '../../core/database/database.ts';
import { orNull } from '../../core/json.ts';
import { readSetting } from '../../core/settings.ts';

/** What a laundry takes in one by one. */
export const itemTypeLabels = {
  SHOE: 'Sepatu',
  BAG: 'Tas',
  HELMET: 'Helm',
  CAP: 'Topi',
  GARMENT: 'Pakaian',
  BEDDING: 'Bedcover & boneka',
  CARPET: 'Karpet',
  OTHER: 'Lainnya',
} as const;

type ItemType = keyof typeof itemTypeLabels;
const itemTypes = Object.keys(itemTypeLabels) as ItemType[];

/** Through which each thing goes; "DONE" is where all of them end. */
export const treatmentStageLabels = {
  WASH: 'Cuci',
  DRY: 'Pengeringan',
  TREAT: 'Perawatan',
  QC: 'Cek akhir',
  DONE: 'Siap',
} as const;

/** What a laundry looks for on each of them. */
const builtInConditions = {
  SHOE: {
    SOLE_LOOSE: 'Sol lepas / menganga',
    TORN: 'Sobek / bolong',
    STAIN: 'Noda membandel',
    YELLOWED: 'Menguning (midsole/sol)',
    ODOR: 'Bau',
    PEELING: 'Cat / kulit mengelupas',
    COLOR_BLEED: 'Warna rawan luntur (suede, kulit warna)',
    SCRATCH: 'Lecet / tergores',
    MOLD: 'Jamur',
    PARTS_MISSING: 'Tali / insole tidak dibawa / hilang',
    DEFORMED: 'Bentuk berubah / penyok',
  },
  BAG: {
    ZIPPER_BROKEN: 'Resleting / kancing rusak',
    STRAP_BROKEN: 'Tali / pegangan rusak',
    PEELING: 'Kulit mengelupas',
    MOLD: 'Jamur',
    STAIN: 'Noda membandel',
    COLOR_BLEED: 'Warna rawan luntur',
    ACCESSORY_REMOVED: 'Aksesori dilepas',
  },
  HELMET: {
    VISOR_SCRATCH: 'Kaca / visor tergores atau retak',
    FOAM_FLAT: 'Busa kempes',
    STRAP_BROKEN: 'Tali / kunci rusak',
    PEELING: 'Stiker / cat mengelupas',
    ODOR: 'Bau',
    SHELL_CRACK: 'Cangkang retak',
  },
  CAP: { DEFORMED: 'Bentuk / brim berubah', COLOR_BLEED: 'Luntur', SWEAT_STAIN: 'Noda keringat' },
  GARMENT: {
    BUTTON_LOOSE: 'Kancing / payet lepas',
    STAIN: 'Noda',
    TORN: 'Sobek / bolong',
    COLOR_BLEED: 'Luntur',
    YELLOWED: 'Menguning',
    ZIPPER_BROKEN: 'Resleting rusak',
  },
  BEDDING: { STAIN: 'Noda', TORN: 'Sobek / jahitan lepas', ODOR: 'Bau', LUMPY: 'Isian menggumpal' },
  CARPET: { STAIN: 'Noda', ODOR: 'Bau', EDGE_DAMAGED: 'Pinggiran rusak', COLOR_BLEED: 'Luntur' },
  OTHER: { STAIN: 'Noda', TORN: 'Sobek / rusak', COLOR_BLEED: 'Warna rawan luntur' },
} as const satisfies Record<ItemType, Record<string, string>>;

const clipped = (most: number) =>
  v.pipe(
    v.string(),
    v.trim(),
    v.nonEmpty(),
    v.transform((text) => text.slice(0, most)),
  );

const marked = v.fallback(v.boolean(), false);
const unlessOff = v.fallback(v.boolean(), true);

/** The entries of an object whose key and value fit. */
const entriesOf = <Value>(fits: (key: string) => boolean, value: v.GenericSchema<unknown, Value>) =>
  v.fallback(
    v.pipe(
      v.record(v.string(), v.unknown()),
      v.transform((entries) =>
        Object.fromEntries(
          Object.entries(entries).flatMap(([key, stored]) => {
            const read = v.safeParse(value, stored);
            return fits(key) && read.success ? [[key, read.output] as const] : [];
          }),
        ),
      ),
    ),
    {},
  );

const isShortKey = (key: string): boolean => key.length > 0 && key.length <= 60;

const isBuiltInCheck = (key: string): boolean => {
  const [type, check, ...rest] = key.split('.');
  return (
    rest.length === 0 &&
    itemTypes.some((known) => known === type && Object.hasOwn(builtInConditions[known], check ?? ''))
  );
};

const trackingOptions = v.pipe(
  v.object({
    track: marked,
    photoBefore: marked,
    checks: marked,
    stages: marked,
    itemType: orNull(v.picklist(itemTypes)),
  }),
  v.transform(({ track, itemType, ...options }) => ({
    track,
    photoBefore: track && options.photoBefore,
    checks: track && options.checks,
    stages: track && options.stages,
    itemType,
  })),
);

const conditionCheck = v.object({
  key: v.pipe(v.string(), v.regex(/^C_[A-Z0-9_]{1,30}$/)),
  label: clipped(60),
  risk: v.fallback(clipped(300), ''),
});

const customChecks = v.pipe(
  v.array(v.unknown()),
  v.transform((stored) => {
    const checks = new Map<string, v.InferOutput<typeof conditionCheck>>();
    for (const entry of stored) {
      const read = v.safeParse(conditionCheck, entry);
      if (read.success && !checks.has(read.output.key) && checks.size < 20) checks.set(read.output.key, read.output);
    }
    return [...checks.values()];
  }),
  v.nonEmpty(),
);

/** The check at the end of the work is the last stage, wherever it was written. */
const stages = v.pipe(
  v.array(v.unknown()),
  v.transform((stored) => {
    const known = new Set(stored.filter((stage) => ['WASH', 'DRY', 'TREAT'].includes(stage as string)));
    return [...known, ...(stored.includes('QC') ? ['QC'] : [])] as string[];
  }),
);

const itemCareShape = v.object({
  enabled: marked,
  categories: entriesOf(isShortKey, trackingOptions),
  photosPerItem: v.fallback(v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(6)), 4),
  requireAfterPhoto: unlessOff,
  approvalGate: v.fallback(v.picklist(['RISK_ONLY', 'ALL', 'OFF']), 'RISK_ONLY'),
  linkPhotos: unlessOff,
  linkApproval: unlessOff,
  customChecks: entriesOf((type) => Object.hasOwn(builtInConditions, type), customChecks),
  /** What the customer accepts with a condition, by kind of thing and condition: "SHOE.STAIN". */
  riskTexts: entriesOf(isBuiltInCheck, clipped(300)),
  treatments: entriesOf(isShortKey, stages),
  waApprovalText: v.fallback(v.nullable(clipped(500)), null),
});

/** How a laundry looks after shoes, bags and the like. */
export const itemCareConfig = (database: AppDatabase) => readSetting(database, 'laundry.itemCare', itemCareShape);
