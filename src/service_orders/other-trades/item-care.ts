import * as v from 'valibot';
import type { AppDatabase } from '../../core/database/database.ts';
import { orNull } from '../../core/json.ts';
import { readSetting } from '../../core/settings.ts';
import { firstLetters } from '../../core/texts.ts';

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

/** What a laundry looks for on each of them, and what the customer accepts with it. */
const conditionTexts = {
  SHOE: {
    SOLE_LOOSE: ['Sol lepas / menganga', 'Sol bisa lepas seluruhnya saat dicuci. Pengeleman ulang dihitung terpisah.'],
    TORN: ['Sobek / bolong', 'Sobekan bisa melebar saat disikat dan dikeringkan.'],
    STAIN: ['Noda membandel', 'Noda mungkin hanya memudar dan tidak hilang seluruhnya.'],
    YELLOWED: ['Menguning (midsole/sol)', 'Warna kuning mungkin tidak kembali putih seperti baru.'],
    ODOR: ['Bau', 'Bau yang sudah meresap bisa masih tersisa setelah dicuci.'],
    PEELING: ['Cat / kulit mengelupas', 'Bagian yang mengelupas bisa bertambah luas saat dibersihkan.'],
    COLOR_BLEED: [
      'Warna rawan luntur (suede, kulit warna)',
      'Warna bisa memudar, atau luntur ke bagian lain, walau dicuci dengan hati-hati.',
    ],
    SCRATCH: ['Lecet / tergores', 'Lecet dan goresan tetap terlihat setelah dicuci.'],
    MOLD: ['Jamur', 'Bekas jamur bisa tetap terlihat, dan jamur bisa tumbuh lagi di tempat lembap.'],
    PARTS_MISSING: [
      'Tali / insole tidak dibawa / hilang',
      'Sepatu kembali tanpa bagian yang memang tidak ada saat diterima.',
    ],
    DEFORMED: ['Bentuk berubah / penyok', 'Bentuk mungkin tidak kembali seperti semula.'],
  },
  BAG: {
    ZIPPER_BROKEN: ['Resleting / kancing rusak', 'Resleting atau kancing yang rusak bisa lepas saat dicuci.'],
    STRAP_BROKEN: ['Tali / pegangan rusak', 'Tali atau pegangan yang rapuh bisa putus saat dicuci.'],
    PEELING: ['Kulit mengelupas', 'Kulit yang mengelupas bisa bertambah luas saat dibersihkan.'],
    MOLD: ['Jamur', 'Bekas jamur bisa tetap terlihat, dan jamur bisa tumbuh lagi di tempat lembap.'],
    STAIN: ['Noda membandel', 'Noda mungkin hanya memudar dan tidak hilang seluruhnya.'],
    COLOR_BLEED: ['Warna rawan luntur', 'Warna bisa memudar, atau luntur ke lapisan dalam dan bagian lain.'],
    ACCESSORY_REMOVED: [
      'Aksesori dilepas',
      'Aksesori yang dilepas disimpan pelanggan. Bekas pemasangannya bisa terlihat.',
    ],
  },
  HELMET: {
    VISOR_SCRATCH: ['Kaca / visor tergores atau retak', 'Goresan tetap terlihat, dan retakan bisa bertambah panjang.'],
    FOAM_FLAT: ['Busa kempes', 'Busa yang kempes tidak mengembang lagi setelah dicuci.'],
    STRAP_BROKEN: ['Tali / kunci rusak', 'Tali atau kunci yang rusak tidak diperbaiki dan bisa lepas saat dicuci.'],
    PEELING: ['Stiker / cat mengelupas', 'Stiker atau cat yang mengelupas bisa lepas saat dibersihkan.'],
    ODOR: ['Bau', 'Bau yang sudah meresap ke busa bisa masih tersisa.'],
    SHELL_CRACK: ['Cangkang retak', 'Retakan tidak diperbaiki. Helm yang retak tidak lagi melindungi kepala.'],
  },
  CAP: {
    DEFORMED: ['Bentuk / brim berubah', 'Bentuk topi mungkin tidak kembali seperti semula.'],
    COLOR_BLEED: ['Luntur', 'Warna bisa memudar, atau luntur ke bordir dan bagian lain.'],
    SWEAT_STAIN: ['Noda keringat', 'Noda keringat yang lama mungkin tidak hilang seluruhnya.'],
  },
  GARMENT: {
    BUTTON_LOOSE: ['Kancing / payet lepas', 'Kancing atau payet yang longgar bisa lepas dan hilang saat dicuci.'],
    STAIN: ['Noda', 'Noda mungkin hanya memudar dan tidak hilang seluruhnya.'],
    TORN: ['Sobek / bolong', 'Sobekan bisa melebar saat dicuci.'],
    COLOR_BLEED: ['Luntur', 'Warna bisa memudar, atau luntur ke bagian yang lebih terang.'],
    YELLOWED: ['Menguning', 'Kain yang menguning mungkin tidak kembali putih.'],
    ZIPPER_BROKEN: ['Resleting rusak', 'Resleting yang rusak tidak diperbaiki dan bisa lepas saat dicuci.'],
  },
  BEDDING: {
    STAIN: ['Noda', 'Noda mungkin hanya memudar dan tidak hilang seluruhnya.'],
    TORN: ['Sobek / jahitan lepas', 'Sobekan bisa melebar, dan isiannya bisa keluar saat dicuci.'],
    ODOR: ['Bau', 'Bau yang sudah meresap ke isian bisa masih tersisa.'],
    LUMPY: ['Isian menggumpal', 'Isian yang menggumpal mungkin tidak kembali rata.'],
  },
  CARPET: {
    STAIN: ['Noda', 'Noda mungkin hanya memudar dan tidak hilang seluruhnya.'],
    ODOR: ['Bau', 'Bau yang sudah meresap ke dasar karpet bisa masih tersisa.'],
    EDGE_DAMAGED: ['Pinggiran rusak', 'Pinggiran yang rusak bisa terurai lebih panjang saat dicuci.'],
    COLOR_BLEED: ['Luntur', 'Warna bisa memudar, atau luntur ke motif yang lebih terang.'],
  },
  OTHER: {
    STAIN: ['Noda', 'Noda mungkin hanya memudar dan tidak hilang seluruhnya.'],
    TORN: ['Sobek / rusak', 'Bagian yang sobek atau rusak bisa bertambah parah saat dicuci.'],
    COLOR_BLEED: ['Warna rawan luntur', 'Warna bisa memudar, atau luntur ke bagian lain.'],
  },
} as const satisfies Record<ItemType, Record<string, readonly [label: string, risk: string]>>;

interface ConditionCheck {
  key: string;
  label: string;
  risk: string;
}

export const builtInConditions = (type: ItemType): ConditionCheck[] =>
  Object.entries(conditionTexts[type]).map(([key, [label, risk]]) => ({ key, label, risk }));

const clipped = (most: number) =>
  v.pipe(
    v.string(),
    v.trim(),
    v.nonEmpty(),
    v.transform((text) => firstLetters(text, most)),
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
    itemTypes.some((known) => known === type && builtInConditions(known).some(({ key }) => key === check))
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
  customChecks: entriesOf((type) => Object.hasOwn(itemTypeLabels, type), customChecks),
  /** What the customer accepts with a condition, by kind of thing and condition: "SHOE.STAIN". */
  riskTexts: entriesOf(isBuiltInCheck, clipped(300)),
  treatments: entriesOf(isShortKey, stages),
  waApprovalText: v.fallback(v.nullable(clipped(500)), null),
});

/** How a laundry looks after shoes, bags and the like. */
export const itemCareConfig = (database: AppDatabase) => readSetting(database, 'laundry.itemCare', itemCareShape);
