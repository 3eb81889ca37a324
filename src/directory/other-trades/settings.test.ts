/*
 * Checks how the settings of pet shops and salons are read when nothing, nonsense or a mixture was
 * stored. Values are written to the database of a fresh test store and read back by the real
 * readers, so the tests cover the whole way from storage to the finished setting. What is expected
 * shows both the usual values and which damage stays local.
 */
import { beforeEach, expect, test } from 'vitest';
import { writeSetting } from '../../core/settings.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { readCareSetting } from './care-setting.ts';
import { readPetSetting } from './pet-setting.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

/**
 * Takes any value on purpose, since the reader has to cope with what doesn't fit the shape.
 */
const petWith = (stored: unknown) => {
  writeSetting(store.database, 'pet', stored);
  return readPetSetting(store.database);
};

const careWith = (stored: unknown) => {
  writeSetting(store.database, 'care', stored);
  return readCareSetting(store.database);
};

test('a shop that has set nothing works like most', () => {
  // Nothing has been written yet, so every value below is a usual one. The same answer then serves
  // as the measure for damaged settings.
  const pet = readPetSetting(store.database);
  expect(pet).toEqual({
    serviceTypes: [],
    categories: {},
    sizes: { CAT: { S: 4000, M: 6000 }, DOG: { S: 5000, M: 10_000, L: 25_000 } },
    vaccines: {
      required: { CAT: [['F3', 'F4'], ['RABIES']], DOG: [['DHPP'], ['RABIES']] },
      minDaysBefore: 14,
      forGrooming: false,
    },
    boarding: {
      countMode: 'NIGHT',
      checkInTime: '12:00',
      checkOutTime: '12:00',
      graceMin: 60,
      lateHalfMaxHours: 6,
      earlyCheckIn: 'FREE',
      earlyLeaveCharged: false,
      cancelDays: 3,
      depositBps: 0,
      shareKennel: true,
      unclaimedDays: 7,
    },
    peak: { rateBps: 2500, depositBps: 5000, cancelDays: 7, ranges: [] },
    staffSendUpdates: true,
    home: 'AUTO',
  });
  // A text where an object belongs must not make reading fail.
  expect(petWith('damaged')).toEqual(pet);
  // The whole is an object here, but each key holds the wrong kind of value, so each part has to
  // fall back by itself.
  const useless = {
    serviceTypes: 'BOARDING',
    categories: [],
    sizes: 7,
    vaccines: null,
    boarding: [],
    peak: '',
    home: 1,
  };
  expect(petWith(useless)).toEqual(pet);
  // Only 'pet' was written above, so the care setting is still untouched.
  expect(readCareSetting(store.database)).toEqual({
    serviceTypes: [],
    levels: [],
    categories: {},
    lateToleranceMin: 15,
    staffMayBook: false,
    home: 'AUTO',
  });
});

test('of a pet shop’s settings, what makes no sense is left out', () => {
  // Used forwards as a valid range and turned round as one that must disappear.
  const week = { from: '2026-12-24', to: '2026-12-31' };
  const setting = petWith({
    serviceTypes: ['SHOP', 'TAXI', 'GROOMING'],
    categories: {
      Mandi: { type: 'GROOMING', flags: { petRequired: true, vaccineRequired: 'yes', other: true } },
      Hotel: { type: 'HOTEL' },
      Makanan: 'SHOP',
      '': {},
    },
    sizes: { CAT: { S: 3000, M: 5000 }, DOG: { S: 5000, M: 4000, L: 25_000 } },
    vaccines: { required: { CAT: [[' F4 ', 'F4', ''], [7], 'F3'] }, minDaysBefore: 366 },
    peak: {
      ranges: [
        { ...week, label: ` ${'a'.repeat(50)}` },
        { from: week.to, to: week.from },
        { from: '2026-03-01', to: '2026-03-01' },
      ],
    },
  });
  // The limits for dogs don't rise and are replaced, while those for cats stay. ' F4 ' and 'F4'
  // become one vaccine, the groups without a usable text vanish, and dogs, for which nothing was
  // stored, keep the usual groups. The unknown type HOTEL costs the category its type but not its
  // place. The range in March moves ahead of the one in December.
  expect(setting).toMatchObject({
    serviceTypes: ['GROOMING', 'SHOP'],
    categories: { Hotel: { type: null, flags: {} }, Mandi: { type: 'GROOMING', flags: { petRequired: true } } },
    sizes: { CAT: { S: 3000, M: 5000 }, DOG: { S: 5000, M: 10_000, L: 25_000 } },
    vaccines: { required: { CAT: [['F4']], DOG: [['DHPP'], ['RABIES']] }, minDaysBefore: 14 },
    peak: {
      ranges: [
        { from: '2026-03-01', to: '2026-03-01', label: '' },
        { ...week, label: 'a'.repeat(40) },
      ],
    },
  });
  // `toMatchObject` would accept further categories and ignores the order of keys, so both are
  // checked here: Makanan and the nameless one are gone, and the rest is sorted.
  expect(Object.keys(setting.categories)).toEqual(['Hotel', 'Mandi']);
});

test('of a salon’s settings, what makes no sense is left out', () => {
  // The deposit lies one above the highest value. A `resourceKind` of null is a valid answer and
  // has to survive.
  const categories = {
    Rambut: { type: 'HAIR', flags: { resourceKind: null, depositBps: 10_001, photos: false } },
  };
  // The blank level doesn't count towards the three, so Master stays and Bos falls off. `toEqual`
  // takes an undefined field for an absent one, which is why the refused deposit isn't listed.
  expect(careWith({ levels: ['Junior', ' ', 'Senior', 'Master', 'Bos'], categories, lateToleranceMin: 121 })).toEqual({
    serviceTypes: [],
    levels: ['Junior', 'Senior', 'Master'],
    categories: { Rambut: { type: 'HAIR', flags: { resourceKind: null, photos: false } } },
    lateToleranceMin: 15,
    staffMayBook: false,
    home: 'AUTO',
  });
});
