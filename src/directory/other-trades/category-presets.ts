/*
 * Turns what a lodging, rental, pet shop or salon has set up into its group and types on the map.
 * The stored setting gives a list of codes, a table here gives the types of each, and one last
 * step splits these types by group. Other businesses, and settings that lead to no type, give
 * null, so that the caller keeps its general guess by the kind of business.
 */
import * as v from 'valibot';
import type { AppDatabase } from '../../core/database/database.ts';
import { readSetting } from '../../core/settings.ts';
import { typeEntryByCode } from '../categories/categories.ts';
import type { MapProfile } from '../map-profile.ts';
import { profileLimits } from '../validate-profile.ts';
import { type CareService, readCareSetting } from './care-setting.ts';
import { type PetService, readPetSetting } from './pet-setting.ts';
import { someOf } from './stored-values.ts';

/**
 * These three fields replace those of the general guess together, so a group can't end up beside
 * types of another one.
 */
type CategoryPreset = Pick<MapProfile, 'group' | 'types' | 'extraTypes'>;

/** How guests are put up. */
const lodgingModes = {
  ROOM: { label: 'Per kamar', type: 'inap.homestay-hotel' },
  UNIT: { label: 'Per unit utuh', type: 'inap.villa' },
  BED: { label: 'Per kasur', type: 'inap.hostel' },
  PITCH: { label: 'Per kavling', type: 'inap.perkemahan-glamping' },
};

/** What can be rented. */
const rentalSegments = {
  MOTOR: { label: 'Motor', type: 'kendaraan.sewa-kendaraan' },
  CAR: { label: 'Mobil lepas kunci', type: 'kendaraan.sewa-kendaraan' },
  CAR_DRIVER: { label: 'Mobil dengan sopir', type: 'kendaraan.sewa-kendaraan' },
  CAMERA: { label: 'Kamera & elektronik', type: 'acara.sewa-kamera' },
  CAMPING: { label: 'Alat camping & outdoor', type: 'acara.sewa-alat-camping' },
  PARTY: { label: 'Alat pesta', type: 'acara.sewa-alat-pesta' },
  ATTIRE: { label: 'Baju adat, kebaya & jas', type: 'acara.sewa-baju' },
  BABY: { label: 'Perlengkapan bayi', type: 'rumah-tangga.sewa-perlengkapan-bayi' },
  RV: { label: 'RV & campervan', type: 'kendaraan.sewa-kendaraan' },
};

/**
 * The record asks for an entry for each service, so a new one doesn't compile until it stands
 * here. TRANSPORT leads to no type: a shop with nothing else gets no preset.
 */
const petTypes: Readonly<Record<PetService, readonly string[]>> = {
  GROOMING: ['hewan.pet-grooming'],
  BOARDING: ['hewan.penitipan-hewan'],
  DAYCARE: ['hewan.penitipan-hewan'],
  SHOP: ['belanja.pet-shop'],
  TRANSPORT: [],
  HOME_GROOMING: ['hewan.pet-grooming'],
};

/**
 * The order within a list counts too: for a shop that only does HAIR, the barbershop comes first
 * and the salon second. Services may share a type, as BODY and EAR do, because doubles are removed
 * later.
 */
const careTypes: Readonly<Record<CareService, readonly string[]>> = {
  HAIR: ['cakep.barbershop', 'cakep.salon'],
  SPA: ['cakep.spa-pijat', 'cakep.refleksi', 'cakep.bekam', 'cakep.baby-spa'],
  NAIL: ['cakep.nail-art'],
  FACE: ['cakep.skincare-facial'],
  LASH_BROW: ['cakep.eyelash-extension', 'cakep.brow-lamination'],
  WAXING: ['cakep.waxing'],
  BODY: ['cakep.spa-pijat'],
  POSTURE: ['cakep.postur-stretching'],
  EAR: ['cakep.spa-pijat'],
  MUA: ['cakep.mua', 'cakep.henna'],
  MEN: ['cakep.barbershop'],
};

/**
 * The keys of the table are the codes allowed, in the order in which they stand there. Moving an
 * entry can therefore change the type that leads.
 */
const lodgingShape = v.object({ modes: someOf(Object.keys(lodgingModes) as (keyof typeof lodgingModes)[]) });
const rentalShape = v.object({ segments: someOf(Object.keys(rentalSegments) as (keyof typeof rentalSegments)[]) });

/** What trades that do several things are on the map, by what each shop has set up; null where that says nothing. */
export function categoryPreset(database: AppDatabase, businessType: string | null): CategoryPreset | null {
  switch (businessType) {
    case 'LODGING':
      // The shape has let through known modes only, so the lookup finds an entry for each.
      return presetOf(readSetting(database, 'lodging', lodgingShape).modes.map((mode) => lodgingModes[mode].type));
    case 'RENTAL':
      return presetOf(
        readSetting(database, 'rental', rentalShape).segments.map((segment) => rentalSegments[segment].type),
      );
    case 'PET':
      // A service can stand for several types or none, so the lists are joined into one.
      return presetOf(readPetSetting(database).serviceTypes.flatMap((service) => petTypes[service]));
    case 'SALON':
      return presetOf(readCareSetting(database).serviceTypes.flatMap((service) => careTypes[service]));
    default:
      return null;
  }
}

/** The first type leads to the group; a few of the others go below "Juga melayani". */
function presetOf(typeCodes: readonly string[]): CategoryPreset | null {
  // A set keeps the place of the first of several equal codes, so the leading type stays in front.
  const codes = [...new Set(typeCodes)];
  const groupOf = (code: string) => typeEntryByCode(code)?.group;
  // With no codes at all there is no first one, and the answer is null.
  const group = codes[0] && groupOf(codes[0]);
  if (!group) return null;
  // MOTOR, CAMERA, CAMPING and PARTY lead to the group 'kendaraan' with the one type
  // 'kendaraan.sewa-kendaraan'. The other three belong to 'acara' and are extra types, of which
  // those beyond the limit fall off at the end.
  return {
    group,
    types: codes.filter((code) => groupOf(code) === group),
    extraTypes: codes.filter((code) => groupOf(code) !== group).slice(0, profileLimits.extraTypesMax),
  };
}
