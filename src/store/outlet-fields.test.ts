/*
 * Checks the way from a stored outlet to the texts of its form and back: the defaults of a new
 * one, a round trip, and typed texts that are read or refused.
 */
import { expect, test } from 'vitest';
import type { Row } from '../core/schema/contract.ts';
import { type OutletFields, outletFields, outletFromFields } from './outlet-fields.ts';

/**
 * Starts from the form of a new outlet, so a test names only what it changes.
 */
const read = (change: Partial<OutletFields> = {}) => outletFromFields({ ...outletFields(null), ...change });

test('a new outlet is a shop that customers can order from, in the hours of the store', () => {
  expect(read()).toMatchObject({
    type: 'STORE',
    pickupEnabled: true,
    pickupRadiusKm: null,
    latitude: null,
    openingHoursJson: null,
  });
});

test('the form gives back what it was given', () => {
  const hours = '{"mon":{"open":"08:00","close":"21:00","closed":false}}';
  const fields = outletFields({
    latitude_e6: -6_914_744,
    longitude_e6: 107_609_810,
    pickup_radius_m: 10_500,
    pickup_enabled: 0,
    opening_hours_json: hours,
  } as Row<'locations'>);
  // 10,500 metres are shown as "10,5", with a decimal comma that has to be read back as 10.5.
  expect(fields).toMatchObject({ point: '-6.914744, 107.609810', pickupRadiusKm: '10,5' });
  expect(outletFromFields(fields)).toMatchObject({
    latitude: -6.914744,
    longitude: 107.60981,
    pickupRadiusKm: 10.5,
    pickupEnabled: false,
    openingHoursJson: hours,
  });
});

test('a point and a distance are numbers', () => {
  // Decimal commas work as well when a semicolon parts the two numbers.
  expect(read({ point: '-6,914744; 107,609810' })).toMatchObject({ latitude: -6.914744, longitude: 107.60981 });
  // The field is compared too, as it tells which input the message belongs to.
  const refusal = (message: string, field: string) => expect.objectContaining({ message, field });
  expect(() => read({ point: 'https://maps.app/x' })).toThrow(
    refusal('Titik lokasi: garis lintang, garis bujur (mis. -6.914744, 107.609810)', 'point'),
  );
  expect(() => read({ pickupRadiusKm: 'jauh' })).toThrow(refusal('Jarak jemput dalam km, mis. 10', 'pickupRadiusKm'));
});
