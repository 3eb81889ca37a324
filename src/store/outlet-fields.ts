/*
 * Turns a stored outlet into the texts of a form, and the filled form back into an `OutletInput`.
 * Going out, micro-degrees and metres become readable text, and a missing point or distance
 * becomes a blank. Coming back, those blanks become null, and a text that can't be read fails with
 * the name of its field. Ranges and lengths aren't checked here but in `validateOutletInput`.
 */
import { fail, validationError } from '../core/errors.ts';
import { formatQtyMilli } from '../core/formats.ts';
import { pointText } from '../core/places/geo-point.ts';
import { parseDecimalNumber, parseLocationPoint } from '../core/places/typed-point.ts';
import type { Row } from '../core/schema/contract.ts';
import { type OpeningHours, openingHoursToJson, parseOpeningHours } from './opening-hours.ts';
import type { OutletInput } from './outlet-input.ts';

/** What is filled into the form of an outlet. */
export interface OutletFields {
  name: string;
  code: string;
  type: string;
  managerUserId: string | null;
  address: string;
  phone: string;
  pickupEnabled: boolean;
  /** "-6.914744, 107.609810" */
  point: string;
  /**
   * Kilometres with a decimal comma, such as "10,5"; blank for any distance.
   */
  pickupRadiusKm: string;
  email: string;
  receiptHeader: string;
  receiptFooter: string;
  /** Null where the hours of the store hold. */
  hours: OpeningHours | null;
}

/** With what the form begins, for an outlet or for a new one (null). */
export function outletFields(outlet: Row<'locations'> | null): OutletFields {
  // The defaults turn undefined into null, so the lines below need to compare with null only.
  const { latitude_e6: latE6 = null, longitude_e6: lngE6 = null, pickup_radius_m: radius = null } = outlet ?? {};
  // Pickup is compared with 0 because it is undefined for a new outlet, which begins with pickup
  // on.
  return {
    name: outlet?.name ?? '',
    code: outlet?.code ?? '',
    type: outlet?.type ?? 'STORE',
    managerUserId: outlet?.manager_user_id ?? null,
    address: outlet?.address ?? '',
    phone: outlet?.phone ?? '',
    pickupEnabled: outlet?.pickup_enabled !== 0,
    point: latE6 === null || lngE6 === null ? '' : pointText({ latE6, lngE6 }),
    // Metres are thousandths of a kilometre.
    pickupRadiusKm: radius === null ? '' : formatQtyMilli(radius),
    email: outlet?.email ?? '',
    receiptHeader: outlet?.receipt_header ?? '',
    receiptFooter: outlet?.receipt_footer ?? '',
    hours: parseOpeningHours(outlet?.opening_hours_json ?? null),
  };
}

/**
 * `point` and `hours` are taken out since the input has other fields in their place.
 */
export function outletFromFields({ point, pickupRadiusKm, hours, ...others }: OutletFields): OutletInput {
  return {
    ...others,
    ...readPoint(point.trim()),
    pickupRadiusKm: readDistance(pickupRadiusKm.trim()),
    openingHoursJson: openingHoursToJson(hours),
    // An app with prices of each outlet may have allowed them.
    priceOverride: null,
  };
}

function readPoint(text: string): Pick<OutletInput, 'latitude' | 'longitude'> {
  // A blank clears both halves, so neither is left without the other.
  if (text === '') return { latitude: null, longitude: null };
  const rule = 'Titik lokasi: garis lintang, garis bujur (mis. -6.914744, 107.609810)';
  return parseLocationPoint(text) ?? fail(validationError(rule, 'point'));
}

function readDistance(text: string): number | null {
  if (text === '') return null;
  const distance = parseDecimalNumber(text.replace(',', '.'));
  // With `??` a distance of 0 isn't mistaken for an unreadable one.
  return distance ?? fail(validationError('Jarak jemput dalam km, mis. 10', 'pickupRadiusKm'));
}
