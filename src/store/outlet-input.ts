/*
 * Checks what was typed of an outlet and maps it to the columns of `locations`.
 * `validateOutletInput` cleans the texts, throws at the first broken rule and otherwise returns a
 * cleaned copy. `outletColumns` only converts, degrees to micro-degrees and kilometres to whole
 * metres, and checks nothing, so it should be given that copy.
 */
import { invalidError, validationError } from '../core/errors.ts';
import { toMicroDegrees } from '../core/places/geo-point.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { isEmailAddress, trimOrNull } from '../core/texts.ts';
import { parseOpeningHours } from './opening-hours.ts';

/** What is said of an outlet, with the texts as they were typed. */
export interface OutletInput {
  name: string;
  /** "STORE" or "WAREHOUSE" */
  type: string;
  /**
   * Two to four letters or digits, in upper case once validated.
   */
  code: string;
  address: string | null;
  phone: string | null;
  /**
   * In degrees, and given together with `longitude` or not at all.
   */
  latitude: number | null;
  longitude: number | null;
  pickupEnabled: boolean;
  /** Null for any distance. */
  pickupRadiusKm: number | null;
  managerUserId: string | null;
  email: string | null;
  receiptHeader: string | null;
  receiptFooter: string | null;
  /** Null where the hours of the store hold. */
  openingHoursJson: string | null;
  /** Null leaves it as it is. */
  priceOverride: boolean | null;
}

/** The outlet as it is stored. */
export function validateOutletInput(typed: OutletInput): OutletInput {
  const name = typed.name.trim();
  // Counted after trimming, so " A " is one character long and refused.
  if (name.length < 2) throw validationError('Nama lokasi minimal 2 karakter', 'name');
  if (name.length > 100) throw validationError('Nama maksimal 100 karakter', 'name');
  if (typed.type !== 'STORE' && typed.type !== 'WAREHOUSE') throw validationError('Jenis lokasi tidak dikenal');
  // Upper case comes before the pattern, so "tmr" is accepted and kept as "TMR".
  const code = typed.code.trim().toUpperCase();
  if (!/^[A-Z0-9]{2,4}$/.test(code)) throw validationError('Kode cabang 2–4 huruf/angka', 'code');
  const address = optionalText(typed.address, 300, 'address');
  const phone = optionalText(typed.phone, 40, 'phone');
  const { latitude, longitude, pickupRadiusKm } = typed;
  // A missing coordinate counts as 0 and passes; whether its partner is missing too is checked
  // further down.
  if (Math.abs(latitude ?? 0) > 90) throw validationError('Garis lintang -90 s/d 90');
  if (Math.abs(longitude ?? 0) > 180) throw validationError('Garis bujur -180 s/d 180');
  // Both ends are allowed: 0.1 km is stored as 100 metres, 500 km as 500,000.
  if (pickupRadiusKm !== null && (pickupRadiusKm < 0.1 || pickupRadiusKm > 500)) {
    throw validationError('Jarak jemput 0,1–500 km', 'pickupRadiusKm');
  }
  // The two differ when just one coordinate is given, which is no point at all.
  if ((latitude === null) !== (longitude === null)) {
    throw invalidError('Isi garis lintang dan garis bujur cabang, atau kosongkan keduanya');
  }
  const email = trimOrNull(typed.email);
  if (email !== null && (email.length > 120 || !isEmailAddress(email))) {
    throw validationError('Email tidak valid', 'email');
  }
  const receiptHeader = optionalText(typed.receiptHeader, 300, 'receiptHeader');
  const receiptFooter = optionalText(typed.receiptFooter, 300, 'receiptFooter');
  // `||` makes null of an empty text too; the parser would give null for it, and it would be
  // refused as invalid hours.
  const openingHoursJson = typed.openingHoursJson || null;
  // Null can only mean unreadable here, as a missing text is ruled out first. The text is stored
  // as it came, not as it was parsed.
  if (openingHoursJson !== null && parseOpeningHours(openingHoursJson) === null) {
    throw validationError('Jam buka tidak valid');
  }
  return { ...typed, name, code, address, phone, email, receiptHeader, receiptFooter, openingHoursJson };
}

/**
 * The limit holds for the text without the spaces around it.
 */
function optionalText(typed: string | null, longest: number, field: keyof OutletInput): string | null {
  const text = trimOrNull(typed);
  if (text !== null && text.length > longest) throw validationError(`Maksimal ${longest} karakter`, field);
  return text;
}

/** The columns that the form fills; all others stay as they are. */
export const outletColumns = (outlet: OutletInput) =>
  ({
    name: outlet.name,
    type: outlet.type,
    code: outlet.code,
    address: outlet.address,
    phone: outlet.phone,
    latitude_e6: outlet.latitude === null ? null : toMicroDegrees(outlet.latitude),
    longitude_e6: outlet.longitude === null ? null : toMicroDegrees(outlet.longitude),
    pickup_enabled: outlet.pickupEnabled,
    pickup_radius_m: outlet.pickupRadiusKm === null ? null : Math.round(outlet.pickupRadiusKm * 1000),
    manager_user_id: outlet.managerUserId,
    opening_hours_json: outlet.openingHoursJson,
    email: outlet.email,
    receipt_header: outlet.receiptHeader,
    receipt_footer: outlet.receiptFooter,
    price_override: outlet.priceOverride ?? undefined,
  }) satisfies RowChange<'locations'>;
