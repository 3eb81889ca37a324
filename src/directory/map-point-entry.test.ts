/*
 * Puts each kind of entry through profilePointOf with the same stored GPS point, to show what the
 * entry decides and what stays as stored.
 */
import { expect, test } from 'vitest';
import { gpsPointEntry, mapPointEntry, noPoint, profilePointOf } from './map-point-entry.ts';

const place = { latitudeE6: -6_914_744, longitudeE6: 107_609_810 };
const stored = { ...place, locationSource: 'GPS', locationAccuracyM: 8 };
const typed = (text: string) => ({ text, gps: null });

// Accuracy is rounded to whole metres, so 12.5 becomes 13. Blank text clears the place, while text
// that can't be read, such as "dekat masjid", keeps the stored one.
test.each([
  ['an untouched place stays as it is', mapPointEntry(stored), stored],
  ['an emptied field is no place', typed(' '), noPoint],
  ['what is typed over it has no accuracy', typed('-7, 107'), { locationSource: 'MANUAL', locationAccuracyM: null }],
  ['a link is one', typed('geo:-6.914744,107.609810'), { ...place, locationSource: 'LINK', locationAccuracyM: null }],
  ['what says nothing changes nothing', typed('dekat masjid'), stored],
  [
    'the device knows how exact it is',
    gpsPointEntry({ latE6: -6_914_744, lngE6: 107_609_810, accuracyM: 12.5 }),
    { ...place, locationSource: 'GPS', locationAccuracyM: 13 },
  ],
])('%s', (_, entry, point) => expect(profilePointOf(entry, 'ID', stored)).toMatchObject(point));
