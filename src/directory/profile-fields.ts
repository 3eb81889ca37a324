import { formatQtyMilli, isIndonesia, roundHalfAwayFromZero } from '../core/formats.ts';
import { parseDecimalNumber } from '../core/places/typed-point.ts';
import { trimOrNull } from '../core/texts.ts';
import { codesOf, hasClassTypes } from './categories/categories.ts';
import { type MapPointEntry, mapPointEntry, mapPointProblem, profilePointOf } from './map-point-entry.ts';
import type { MapProfile } from './map-profile.ts';
import type { ProfileEditor } from './profile-editor.ts';
import { validateMapProfile } from './validate-profile.ts';

type ChosenFields =
  | 'listed'
  | 'group'
  | 'types'
  | 'extraTypes'
  | 'hideExact'
  | 'serviceModes'
  | 'classFormats'
  | 'region'
  | 'city'
  | 'area'
  | 'subarea'
  | 'timezone'
  | 'amenities'
  | 'tempClosedUntil';

/** What is filled into the form of a public profile, under the names by which the rules of a profile call it. */
export interface ProfileFields extends Pick<MapProfile, ChosenFields> {
  categorySuggestion: string;
  countryCode: string;
  address: string;
  location: MapPointEntry;
  name: string;
  description: string;
  landmark: string;
  postalCode: string;
  /** In kilometres. */
  serviceRadiusM: string;
  serviceAreas: ServedArea[];
  whatsapp: string;
  social: Record<'instagram' | 'tiktok' | 'website', string>;
  tempClosedNote: string;
}

interface ServedArea {
  /** The code of an Indonesian place, the id of any other. */
  place: string;
  /** Null until somebody knows its name. */
  name: string | null;
}

/** With what the form begins. */
export function profileFields({ profile, address }: Pick<ProfileEditor, 'profile' | 'address'>): ProfileFields {
  const { countryCode, serviceRadiusM, serviceAreas, social } = profile;
  return {
    ...profile,
    categorySuggestion: profile.categorySuggestion ?? '',
    countryCode: countryCode ?? 'ID',
    address: address ?? '',
    location: mapPointEntry(profile),
    name: profile.name ?? '',
    description: profile.description ?? '',
    landmark: profile.landmark ?? '',
    postalCode: profile.postalCode ?? '',
    // Metres are thousandths of a kilometre.
    serviceRadiusM: serviceRadiusM === null ? '' : formatQtyMilli(serviceRadiusM),
    serviceAreas: serviceAreas.map((place) => ({ place, name: null })),
    whatsapp: profile.whatsapp ?? '',
    social: { instagram: social?.instagram ?? '', tiktok: social?.tiktok ?? '', website: social?.website ?? '' },
    tempClosedNote: profile.tempClosedNote ?? '',
  };
}

/** The profile that was filled in over the stored one. */
export function profileFromFields(fields: ProfileFields, stored: MapProfile): MapProfile {
  const { group, types, extraTypes, countryCode, social, tempClosedUntil } = fields;
  const { serviceModes, classFormats, amenities } = fields;
  const isTeacher = hasClassTypes([...types, ...extraTypes]);
  return {
    listed: fields.listed,
    group,
    types,
    extraTypes,
    categorySuggestion: group === 'lainnya' ? trimOrNull(fields.categorySuggestion) : null,
    name: trimOrNull(fields.name),
    description: trimOrNull(fields.description),
    hideExact: fields.hideExact,
    serviceModes: codesOf('serviceModes', (code) => serviceModes.includes(code)),
    classFormats: codesOf('classFormats', (code) => isTeacher && classFormats.includes(code)),
    serviceRadiusM: metresOf(fields.serviceRadiusM),
    serviceAreas: fields.serviceAreas.map(({ place }) => place),
    countryCode,
    region: fields.region,
    city: fields.city,
    area: fields.area,
    subarea: fields.subarea,
    postalCode: trimOrNull(fields.postalCode),
    landmark: trimOrNull(fields.landmark),
    ...profilePointOf(fields.location, countryCode, stored),
    whatsapp: trimOrNull(fields.whatsapp),
    social: Object.values(social).some(Boolean) ? social : null,
    amenities: codesOf('amenities', (code) => amenities.includes(code)),
    tempClosedUntil,
    tempClosedNote: tempClosedUntil ? trimOrNull(fields.tempClosedNote) : null,
    timezone: isIndonesia(countryCode) ? null : fields.timezone,
  };
}

/** Not a number for what is none; null for an empty field. */
function metresOf(kilometres: string): number | null {
  if (kilometres.trim() === '') return null;
  const distance = parseDecimalNumber(kilometres.replace(',', '.'));
  return distance === null ? Number.NaN : roundHalfAwayFromZero(distance * 1000);
}

/** Everything that is wrong with what was filled in, by the fields that show it. */
export function profileProblems(
  fields: ProfileFields,
  { profile: stored, outletType }: Pick<ProfileEditor, 'profile' | 'outletType'>,
): Record<string, string> {
  const profile = profileFromFields(fields, stored);
  const problems: Record<string, string> = {};
  for (const { field, message } of validateMapProfile(profile, outletType)) {
    // Nobody fills in where a point comes from or how exact it is: another point is wanted.
    problems[field === 'locationSource' || field === 'locationAccuracyM' ? 'location' : field] = message;
  }
  if (Number.isNaN(profile.serviceRadiusM)) problems.serviceRadiusM = 'Jarak layanan dalam km, mis. 5';
  const unreadable = mapPointProblem(fields.location, fields.countryCode);
  if (unreadable) problems.location = unreadable;
  return problems;
}
