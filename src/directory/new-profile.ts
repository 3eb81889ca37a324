/*
 * Builds the profile from which an outlet starts while nothing is saved for it: off the map,
 * served in the shop, in Indonesia, with the place and texts still open. The kind of business
 * picks one category code, and the entry behind that code supplies both the group and the first
 * type. Callers spread the result first and lay what they know over it, so a field left alone
 * there keeps the value from here.
 */
import { type TypeEntry, typeEntryByCode } from './categories/categories.ts';
import type { MapProfile } from './map-profile.ts';

/**
 * Each code has to match an entry of the categories, since the group is read from that entry. A
 * business that isn't listed begins without group and types.
 */
const typesByBusiness: Readonly<Record<string, string>> = {
  RETAIL: 'belanja.warung-sembako',
  WHOLESALE: 'belanja.grosir',
  FNB: 'makan.warung-makan',
  BAKERY: 'makan.bakery-kue',
  FASHION: 'belanja.pakaian',
  ELECTRONICS: 'belanja.hp-elektronik',
  BUILDING: 'belanja.bahan-bangunan',
  LAUNDRY: 'kinclong.laundry-kiloan',
  SALON: 'cakep.salon',
  WORKSHOP: 'kendaraan.bengkel-motor',
  CARWASH: 'kendaraan.cuci-kendaraan',
  PET: 'hewan.pet-grooming',
  JASTIP: 'belanja.jastip',
  CATERING: 'makan.katering',
  KOS: 'inap.kos',
  RENTAL: 'kendaraan.sewa-kendaraan',
  LODGING: 'inap.homestay-hotel',
  MITRA: 'servis.service-ac',
};

/** What a business most likely is on the map, by the kind of store that it has set up. */
const defaultStoreCategory = (businessType: string | null): TypeEntry | undefined =>
  typeEntryByCode(typesByBusiness[businessType ?? ''] ?? '');

/** The profile with which a business begins. */
export function newMapProfile(businessType: string | null): MapProfile {
  // Group and types hang on this one entry, so they are filled together or stay empty together.
  const type = defaultStoreCategory(businessType);
  return {
    listed: false,
    group: type?.group ?? null,
    types: type ? [type.code] : [],
    extraTypes: [],
    categorySuggestion: null,
    name: null,
    description: null,
    hideExact: false,
    serviceModes: ['IN_STORE'],
    classFormats: [],
    serviceRadiusM: null,
    serviceAreas: [],
    countryCode: 'ID',
    region: null,
    city: null,
    area: null,
    subarea: null,
    postalCode: null,
    landmark: null,
    latitudeE6: null,
    longitudeE6: null,
    locationSource: null,
    locationAccuracyM: null,
    whatsapp: null,
    social: null,
    amenities: [],
    tempClosedUntil: null,
    tempClosedNote: null,
    timezone: null,
  };
}
