import * as v from 'valibot';
import type { AppDatabase } from '../../core/database/database.ts';
import { readSetting } from '../../core/settings.ts';
import { typeEntryByCode } from '../categories/categories.ts';
import type { MapProfile } from '../map-profile.ts';
import { profileLimits } from '../validate-profile.ts';
import { type CareService, readCareSetting } from './care-setting.ts';
import { type PetService, readPetSetting } from './pet-setting.ts';
import { someOf } from './stored-values.ts';

type CategoryPreset = Pick<MapProfile, 'group' | 'types' | 'extraTypes'>;

const lodgingTypes = {
  ROOM: ['inap.homestay-hotel'],
  UNIT: ['inap.villa'],
  BED: ['inap.hostel'],
  PITCH: ['inap.perkemahan-glamping'],
};

const rentalTypes = {
  MOTOR: ['kendaraan.sewa-kendaraan'],
  CAR: ['kendaraan.sewa-kendaraan'],
  CAR_DRIVER: ['kendaraan.sewa-kendaraan'],
  CAMERA: ['acara.sewa-kamera'],
  CAMPING: ['acara.sewa-alat-camping'],
  PARTY: ['acara.sewa-alat-pesta'],
  ATTIRE: ['acara.sewa-baju'],
  BABY: ['rumah-tangga.sewa-perlengkapan-bayi'],
  RV: ['kendaraan.sewa-kendaraan'],
};

const petTypes: Readonly<Record<PetService, readonly string[]>> = {
  GROOMING: ['hewan.pet-grooming'],
  BOARDING: ['hewan.penitipan-hewan'],
  DAYCARE: ['hewan.penitipan-hewan'],
  SHOP: ['belanja.pet-shop'],
  TRANSPORT: [],
  HOME_GROOMING: ['hewan.pet-grooming'],
};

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

const lodgingShape = v.object({ modes: someOf(Object.keys(lodgingTypes) as (keyof typeof lodgingTypes)[]) });
const rentalShape = v.object({ segments: someOf(Object.keys(rentalTypes) as (keyof typeof rentalTypes)[]) });

/** What trades that do several things are on the map, by what each shop has set up; null where that says nothing. */
export function categoryPreset(database: AppDatabase, businessType: string | null): CategoryPreset | null {
  switch (businessType) {
    case 'LODGING':
      return presetOf(readSetting(database, 'lodging', lodgingShape).modes.flatMap((mode) => lodgingTypes[mode]));
    case 'RENTAL':
      return presetOf(readSetting(database, 'rental', rentalShape).segments.flatMap((segment) => rentalTypes[segment]));
    case 'PET':
      return presetOf(readPetSetting(database).serviceTypes.flatMap((service) => petTypes[service]));
    case 'SALON':
      return presetOf(readCareSetting(database).serviceTypes.flatMap((service) => careTypes[service]));
    default:
      return null;
  }
}

/** The first type leads to the group; a few of the others go below "Juga melayani". */
function presetOf(typeCodes: readonly string[]): CategoryPreset | null {
  const codes = [...new Set(typeCodes)];
  const groupOf = (code: string) => typeEntryByCode(code)?.group;
  const group = codes[0] && groupOf(codes[0]);
  if (!group) return null;
  return {
    group,
    types: codes.filter((code) => groupOf(code) === group),
    extraTypes: codes.filter((code) => groupOf(code) !== group).slice(0, profileLimits.extraTypesMax),
  };
}
