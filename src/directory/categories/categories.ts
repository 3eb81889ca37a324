import { businessTypes } from './business-types.ts';

/** What groups and types have in common. */
interface CategoryEntry {
  /** "makan", or "makan.kafe" */
  code: string;
  label: string;
  /** Its name in the Material set. */
  icon: string;
  /** Its place in lists, from 1 on. */
  order: number;
  seoSlug: string;
  seoTitle?: string;
}

export interface TypeEntry extends CategoryEntry {
  group: string;
  keywords: readonly string[];
  /** Nobody may run such a business without one. */
  needsPermit?: boolean;
}

export interface GroupEntry extends CategoryEntry {
  types: readonly TypeEntry[];
}

export const categoryGroups: readonly GroupEntry[] = Object.entries(businessTypes).map(
  ([group, { types, typeTitles, needPermit, ...texts }], index) => ({
    ...texts,
    code: group,
    order: index + 1,
    types: Object.entries(types).map(([slug, [icon, label, ...keywords]], place) => ({
      code: `${group}.${slug}`,
      group,
      label,
      icon,
      order: place + 1,
      keywords,
      seoSlug: slug,
      ...(typeTitles?.[slug] && { seoTitle: typeTitles[slug] }),
      ...(needPermit?.includes(slug) && { needsPermit: true }),
    })),
  }),
);

const groups = new Map(categoryGroups.map((group) => [group.code, group]));
const types = new Map(categoryGroups.flatMap((group) => group.types.map((type) => [type.code, type])));

export const groupEntryByCode = (code: string | null): GroupEntry | undefined => groups.get(code ?? '');
export const typeEntryByCode = (code: string): TypeEntry | undefined => types.get(code);

/** The name of a type or a group; a code that only a newer version knows stands for itself. */
export const categoryLabel = (code: string): string => (typeEntryByCode(code) ?? groupEntryByCode(code))?.label ?? code;

/** Teachers say whether they teach one pupil or several. */
export const hasClassTypes = (typeCodes: readonly string[]): boolean =>
  typeCodes.some((code) => typeEntryByCode(code)?.group === 'belajar');

/** The short lists of codes in a profile, each in the order in which it is shown. */
export const storeCategoryLabels = {
  serviceModes: {
    IN_STORE: 'Di tempat',
    DELIVERY: 'Antar ke pelanggan',
    PICKUP: 'Jemput barang',
    ON_SITE: 'Datang ke lokasi pelanggan',
    ONLINE: 'Jarak jauh (online)',
  },
  classFormats: { PRIVATE: 'Privat', GROUP: 'Kelompok' },
  amenities: {
    PARKING_MOTOR: 'Parkir motor',
    PARKING_CAR: 'Parkir mobil',
    AC: 'AC',
    WIFI: 'Wi-Fi',
    PRAYER_ROOM: 'Musala',
    TOILET: 'Toilet',
    KID_FRIENDLY: 'Ramah anak',
    ACCESSIBLE: 'Ramah difabel',
    DINE_IN: 'Bisa duduk / makan di tempat',
  },
} as const satisfies Record<string, Readonly<Record<string, string>>>;

type CodeList = keyof typeof storeCategoryLabels;

/** Codes of a list, always in its own order and without any that this version doesn't know. */
export const codesOf = (list: CodeList, isWanted: (code: string) => boolean): string[] =>
  Object.keys(storeCategoryLabels[list]).filter(isWanted);
