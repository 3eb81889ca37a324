/*
 * Feeds parseMapPoint typed pairs and map links, and checks the point and its source, or the
 * reason for refusing.
 */
import { expect, test } from 'vitest';
import { parseMapPoint } from './map-point.ts';

const maps = 'https://www.google.com/maps';

// In '-6,9147445' the seventh decimal is 5, so the size rounds up to 6914745 before the sign is
// applied. In degrees, minutes and seconds, 6 + 54/60 + 53.1/3600 is 6.91475. For the link with
// ll=0,0 the earlier pattern matches but yields no point, and the search goes on to the "@" pair.
test.each([
  ['-6.914744, 107.609810', -6_914_744, 107_609_810, 'MANUAL'],
  ['-6,914744 107,609810', -6_914_744, 107_609_810, 'MANUAL'],
  ['-6,9147445; 107.6098105', -6_914_745, 107_609_811, 'MANUAL'],
  [`6°54'53.1"S 107°36'35.3"E`, -6_914_750, 107_609_806, 'MANUAL'],
  ['6°54′53.1″s, 107°36′35.3″e', -6_914_750, 107_609_806, 'MANUAL'],
  ['geo:-6.914744,107.609810?z=17', -6_914_744, 107_609_810, 'LINK'],
  [`${maps}/search/?api=1&query=-6.914744%2c107.609810`, -6_914_744, 107_609_810, 'LINK'],
  [`${maps}/search/?api=1&query=-6.914744,+107.609810`, -6_914_744, 107_609_810, 'LINK'],
  [`${maps}?q=loc%3A-6.914744%2C%20107.609810`, -6_914_744, 107_609_810, 'LINK'],
  // The place itself, not the middle of the picture around it.
  [`${maps}/place/Toko/@-6.9,107.6,17z/data=!3m1!4b1!3d-6.914744!4d107.609810`, -6_914_744, 107_609_810, 'LINK'],
  // A pair that names no place doesn't hide the one that does.
  [`${maps}?ll=0,0&x=%40-6.914744,107.609810`, -6_914_744, 107_609_810, 'LINK'],
  ['https://www.openstreetmap.org/?mlat=-6.914744&mlon=107.609810#map=17/-6.9/107.6', -6_914_744, 107_609_810, 'LINK'],
  ['https://www.openstreetmap.org/#map=17/-6.914744/107.609810', -6_914_744, 107_609_810, 'LINK'],
])('the point of %s', (text, latE6, lngE6, source) => {
  expect(parseMapPoint(text)).toEqual({ ok: true, latE6, lngE6, source });
});

// SWAPPED needs the exchanged pair to lie in Indonesia: '120, -6.9' does once turned round, while
// '95.5, 120' fits neither way and stays OUT_OF_RANGE. Two zeros count as no point, which is
// NO_POINT in a link and INVALID when typed.
test.each([
  ['  ', 'EMPTY'],
  ['https://maps.app.goo.gl/abc', 'SHORT_LINK'],
  ['Toko Ani HTTPS://GOO.GL/maps/abc', 'SHORT_LINK'],
  [`${maps}/place/Toko`, 'NO_POINT'],
  [`${maps}/@0,0,3z`, 'NO_POINT'],
  ['0, 0', 'INVALID'],
  ['dekat pasar', 'INVALID'],
  ['107.609810, -6.914744', 'SWAPPED'],
  ['120, -6.9', 'SWAPPED'],
  ['95.5, 120', 'OUT_OF_RANGE'],
  ['13.7563, 100.5018', 'OUTSIDE_INDONESIA'],
])('"%s" is refused: %s', (text, error) => {
  expect(parseMapPoint(text)).toMatchObject({ ok: false, error });
});

// Without a country code the Indonesian rules apply. With 'TH' neither the box nor the hint about
// swapping does, so only the limits of the world remain.
test('an outlet abroad has its point abroad', () => {
  expect(parseMapPoint('13.7563, 100.5018', 'TH')).toMatchObject({ ok: true, latE6: 13_756_300 });
  expect(parseMapPoint('107.609810, -6.914744', 'TH')).toMatchObject({ ok: false, error: 'OUT_OF_RANGE' });
});
