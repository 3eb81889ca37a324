/*
 * Finds what is wrong with a map profile and returns it as a list of problems, each with a field,
 * a code and a text to show. validateMapProfile runs one generator per part of the form and joins
 * their results, so the order of the calls is the order of the problems. Missing values are
 * reported only for a listed profile, while wrong values are reported either way.
 * requireValidProfile turns the first problem into an error for code that writes a profile.
 */
import { parseYmd } from '../core/dates.ts';
import { validationError } from '../core/errors.ts';
import { isIndonesia } from '../core/formats.ts';
import { normaliseWhatsapp } from '../core/phone.ts';
import { placeProblem } from '../core/places/map-point.ts';
import { groupEntryByCode, hasClassTypes, storeCategoryLabels, typeEntryByCode } from './categories/categories.ts';
import type { MapProfile } from './map-profile.ts';
import { type Problems, type ProfileFieldError, problem } from './profile-problem.ts';
import { regionProblems } from './region-problems.ts';
import { isRegionCode, isRegionId } from './regions/region-code.ts';

/**
 * The keys made of a field name and Max are looked up by lengthProblem, so they have to keep
 * matching the names in LimitedText.
 */
export const profileLimits = {
  nameMax: 80,
  descriptionMax: 160,
  landmarkMax: 120,
  categorySuggestionMax: 60,
  tempClosedNoteMax: 120,
  extraTypesMax: 2,
  serviceAreasMax: 30,
  serviceRadiusMaxM: 200_000,
  locationAccuracyMaxM: 100_000,
  websiteMax: 200,
} as const;

/**
 * Everything that is wrong with a profile, in the order of the form. One that isn't listed may be incomplete, but holds
 * nothing wrong.
 */
export const validateMapProfile = (profile: MapProfile, outletType: string | null): ProfileFieldError[] => [
  ...(profile.listed && outletType === 'WAREHOUSE'
    ? [problem('listed', 'WAREHOUSE', 'Cabang gudang tidak bisa ditampilkan di peta')]
    : []),
  ...categoryProblems(profile),
  ...lengthProblem(profile, 'categorySuggestion', 'Usulan kategori'),
  ...lengthProblem(profile, 'name', 'Nama tampil'),
  ...lengthProblem(profile, 'description', 'Deskripsi'),
  ...serviceProblems(profile),
  ...countryProblems(profile),
  ...regionProblems(profile),
  ...postalCodeProblems(profile),
  ...lengthProblem(profile, 'landmark', 'Patokan'),
  ...pointProblems(profile),
  ...contactProblems(profile),
  ...codeProblems('amenities', profile.amenities, 'Fasilitas'),
  ...closingProblems(profile),
  ...timezoneProblems(profile),
];

/** For whoever writes a profile. A form marks all of its problems by itself. */
export function requireValidProfile(profile: MapProfile, outletType: string | null): void {
  // All rules run, but only the problem that comes first in the form is thrown.
  const [first] = validateMapProfile(profile, outletType);
  if (first) throw validationError(first.message, first.field);
}

function* categoryProblems({ listed, group: groupCode, types, extraTypes }: MapProfile): Problems {
  // Undefined both for no code and for an unknown one. The next two lines tell these apart, so at
  // most one of them reports.
  const group = groupEntryByCode(groupCode);
  if (groupCode && !group) yield problem('group', 'UNKNOWN', `Kategori tidak dikenal: ${groupCode}`);
  if (!groupCode && listed) yield problem('group', 'REQUIRED', 'Pilih kategori usaha');
  if (listed && types.length === 0) yield problem('types', 'REQUIRED', 'Pilih minimal satu jenis usaha');

  // Shared by both lists, so a type chosen as a main one counts as a repetition among the
  // additional ones.
  const seen = new Set<string>();
  function* typeProblems(field: 'types' | 'extraTypes', codes: readonly string[]): Problems {
    for (const code of codes) {
      const type = typeEntryByCode(code);
      // Also true when type and group are both missing, hence the branches below ask for each of
      // them before they rely on it. Without a known group, only unknown and repeated types are
      // reported.
      const isInGroup = type?.group === group?.code;
      if (!type) {
        yield problem(field, 'UNKNOWN', `Jenis usaha tidak dikenal: ${code}`);
      } else if (seen.has(code)) {
        yield problem(field, 'DUPLICATE', `${type.label} dipilih dua kali`);
      } else if (group && field === 'types' && !isInGroup) {
        const message = `${type.label} bukan bagian dari ${group.label} — pilih di "Juga melayani"`;
        yield problem(field, 'NOT_IN_GROUP', message);
      } else if (group && field === 'extraTypes' && isInGroup) {
        yield problem(field, 'SAME_GROUP', `${type.label} termasuk ${group.label} — pilih di jenis usaha utama`);
      }
      // Unknown codes are noted too, but the check for them comes first, so a repeated one is
      // called unknown each time.
      seen.add(code);
    }
  }
  // Has to run before the additional types: the set must already hold the main ones, or a type in
  // both lists would be reported for its group instead of as chosen twice.
  yield* typeProblems('types', types);
  const { extraTypesMax } = profileLimits;
  if (extraTypes.length > extraTypesMax) {
    yield problem('extraTypes', 'TOO_MANY', `"Juga melayani" maksimal ${extraTypesMax} jenis`);
  }
  yield* typeProblems('extraTypes', extraTypes);
}

type LimitedText = 'categorySuggestion' | 'name' | 'description' | 'landmark' | 'tempClosedNote';

function* lengthProblem(profile: MapProfile, field: LimitedText, label: string): Problems {
  // Builds the key from the field: name gives nameMax, which is 80.
  const longest = profileLimits[`${field}Max`];
  // Spaces around the text don't count, and null counts as no letters, so an absent text passes.
  if (letterCount(profile[field]) > longest) {
    yield problem(field, 'TOO_LONG', `${label} maksimal ${longest} huruf`);
  }
}

/** As people count: a pictogram is one letter. */
const letterCount = (text: string | null): number => [...(text ?? '').trim()].length;

function* codeProblems(field: keyof typeof storeCategoryLabels, codes: readonly string[], what: string): Problems {
  // Made from the object's own entries, so a code that happens to be the name of an inherited
  // property, such as toString, is still unknown.
  const labels = new Map<string, string>(Object.entries(storeCategoryLabels[field]));
  const seen = new Set<string>();
  for (const code of codes) {
    const label = labels.get(code);
    if (label === undefined) yield problem(field, 'UNKNOWN', `${what} tidak dikenal: ${code}`);
    else if (seen.has(code)) yield problem(field, 'DUPLICATE', `${label} dipilih dua kali`);
    seen.add(code);
  }
}

function* serviceProblems(profile: MapProfile): Problems {
  const { listed, serviceModes, classFormats, serviceRadiusM, serviceAreas } = profile;
  yield* codeProblems('serviceModes', serviceModes, 'Cara melayani');
  if (listed && serviceModes.length === 0) {
    yield problem('serviceModes', 'REQUIRED', 'Pilih minimal satu cara melayani');
  }

  yield* codeProblems('classFormats', classFormats, 'Format kelas');
  // Looks at both lists, because an outlet of another group may teach as an additional type.
  if (classFormats.length > 0 && !hasClassTypes([...profile.types, ...profile.extraTypes])) {
    yield problem('classFormats', 'NOT_EDUCATION', 'Privat / kelompok hanya untuk kategori Pendidikan');
  }

  const { serviceRadiusMaxM, serviceAreasMax } = profileLimits;
  // Null means that no radius is set and passes. 0 is below the least and 1.5 isn't whole, so both
  // are refused.
  if (serviceRadiusM !== null && !isWholeBetween(serviceRadiusM, 1, serviceRadiusMaxM)) {
    yield problem('serviceRadiusM', 'INVALID', `Jarak layanan 1 m – ${Math.trunc(serviceRadiusMaxM / 1000)} km`);
  }

  // Doesn't end the check: the single areas are still looked at, so too many, repeated and
  // malformed ones can be reported together.
  if (serviceAreas.length > serviceAreasMax) {
    yield problem('serviceAreas', 'TOO_MANY', `Area layanan maksimal ${serviceAreasMax}`);
  }
  // The country decides the form of an area: a region code in Indonesia, an id elsewhere.
  const isPlace = isIndonesia(profile.countryCode) ? isRegionCode : isRegionId;
  const seen = new Set<string>();
  for (const area of serviceAreas) {
    if (!isPlace(area)) yield problem('serviceAreas', 'INVALID', `Kode wilayah tidak valid: ${area}`);
    else if (seen.has(area)) yield problem('serviceAreas', 'DUPLICATE', `Area ${area} dipilih dua kali`);
    seen.add(area);
  }
}

const isWholeBetween = (value: number, least: number, most: number): boolean =>
  Number.isInteger(value) && value >= least && value <= most;

function* countryProblems({ listed, countryCode }: MapProfile): Problems {
  // Tests the form only, two capital letters: "my" is refused, while a pair that belongs to no
  // country passes.
  if (countryCode && !/^[A-Z]{2}$/.test(countryCode)) {
    yield problem('countryCode', 'INVALID', `Kode negara tidak valid: ${countryCode}`);
  }
  if (!countryCode && listed) yield problem('countryCode', 'REQUIRED', 'Pilih negara');
}

function* postalCodeProblems({ postalCode, countryCode }: MapProfile): Problems {
  if (!postalCode) return;
  const code = postalCode.trim();
  if (isIndonesia(countryCode)) {
    // A text of spaces gets past the check for an empty one above, is trimmed to nothing and is
    // refused here.
    if (!/^\d{5}$/.test(code)) yield problem('postalCode', 'INVALID', 'Kode pos harus 5 angka');
  } else if (code !== '' && !/^[A-Za-z0-9][A-Za-z0-9 -]{0,8}[A-Za-z0-9]$/.test(code)) {
    // The pattern wants a letter or digit at both ends and up to eight characters between them,
    // which makes 2 to 10. Spaces and hyphens may stand only inside.
    yield problem('postalCode', 'INVALID', 'Kode pos 2–10 huruf/angka');
  }
}

const pointTexts = {
  OUT_OF_RANGE: 'Titik lokasi tidak masuk akal (lintang −90…90, bujur −180…180)',
  OUTSIDE_INDONESIA: 'Titik lokasi di luar Indonesia — periksa lagi lintang & bujurnya',
};

function* pointProblems(profile: MapProfile): Problems {
  const { latitudeE6: latE6, longitudeE6: lngE6, serviceModes, locationSource, locationAccuracyM } = profile;
  // Compared with null rather than by truth, since 0 is a proper latitude and longitude.
  if (latE6 !== null && lngE6 !== null) {
    const isWhole = Number.isInteger(latE6) && Number.isInteger(lngE6);
    // A fraction such as 0.5 can't be millionths of a degree and is refused before the place
    // itself is looked at.
    const wrong = isWhole ? placeProblem({ latE6, lngE6 }, profile.countryCode) : 'OUT_OF_RANGE';
    if (wrong) yield problem('location', wrong, pointTexts[wrong]);
  } else if (latE6 !== lngE6) {
    // At least one of the two is null here, so being unequal means that exactly one was filled in.
    yield problem('location', 'HALF_POINT', 'Isi lintang dan bujur sekaligus');
  } else if (profile.listed && !isOnlineOnly(serviceModes)) {
    // An outlet that serves online only may be listed without a point. One without any service
    // mode doesn't count as such and is asked for the point too.
    yield problem('location', 'REQUIRED', 'Isi titik lokasi cabang');
  }
  if (locationSource !== null && !['GPS', 'LINK', 'MANUAL'].includes(locationSource)) {
    yield problem('locationSource', 'UNKNOWN', `Asal titik tidak dikenal: ${locationSource}`);
  }
  if (locationAccuracyM !== null && !isWholeBetween(locationAccuracyM, 0, profileLimits.locationAccuracyMaxM)) {
    yield problem('locationAccuracyM', 'INVALID', 'Akurasi GPS tidak valid');
  }
}

/** Who is only reached from afar needs no place on the map. */
const isOnlineOnly = (serviceModes: readonly string[]): boolean =>
  serviceModes.length > 0 && serviceModes.every((mode) => mode === 'ONLINE');

const whatsappRule = 'No. WhatsApp tidak valid (contoh: 0812-3456-7890, atau dengan kode negara +60 12-345 6789)';

function* contactProblems({ whatsapp, social }: MapProfile): Problems {
  // Blank text counts as no number; anything else must be one that normaliseWhatsapp can read.
  if (whatsapp?.trim() && !normaliseWhatsapp(whatsapp)) yield problem('whatsapp', 'INVALID', whatsappRule);
  for (const [account, name] of [
    ['instagram', 'Instagram'],
    ['tiktok', 'TikTok'],
  ] as const) {
    const handle = social?.[account]?.trim();
    // The @ in front is optional and not part of the 30 letters, so 31 characters pass when the
    // first is an @.
    if (handle && !/^@?[A-Za-z0-9._]{1,30}$/.test(handle)) {
      yield problem('social', 'INVALID', `Akun ${name} tidak valid`);
    }
  }
  const website = social?.website?.trim();
  const isAddress = (text: string) =>
    letterCount(text) <= profileLimits.websiteMax && /^https?:\/\/[^\s/]+\.[^\s]+$/i.test(text);
  if (website && !isAddress(website)) {
    yield problem('social', 'INVALID', 'Alamat website harus diawali http:// atau https://');
  }
}

function* closingProblems(profile: MapProfile): Problems {
  // The date isn't trimmed, so a space in front is refused. The right shape isn't enough either:
  // 2023-02-29 has it, but parsing doesn't give the same day back.
  if (profile.tempClosedUntil && !isValidIsoDate(profile.tempClosedUntil)) {
    yield problem('tempClosedUntil', 'INVALID', 'Tanggal tutup sementara tidak valid');
  }
  yield* lengthProblem(profile, 'tempClosedNote', 'Catatan tutup sementara');
}

/** A day that is in the calendar, as "2026-01-05" and nothing around it. */
const isValidIsoDate = (text: string): boolean =>
  /^\d{4}-\d{2}-\d{2}$/.test(text) && parseYmd(text).toISOString().startsWith(text);

function* timezoneProblems({ timezone }: MapProfile): Problems {
  const name = timezone?.trim();
  // Only the form is tested, not whether the zone exists: UTC, or a name with one or two parts
  // after it. "Asia/Jakarta" passes, "Bandung" doesn't.
  if (name && !/^(?:UTC|[A-Za-z]+(?:\/[A-Za-z0-9_+-]+){1,2})$/.test(name)) {
    yield problem('timezone', 'INVALID', 'Zona waktu tidak valid');
  }
}
