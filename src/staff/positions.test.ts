import { expect, test } from 'vitest';
import { effectivePosition, positionLabel, positionTitle } from './positions.ts';

test.each([
  ['GUDANG', 'CASHIER', 'CASHIER'],
  ['COURIER', null, 'COURIER'],
  ['OWNER', null, 'STAFF'],
  ['PILOT', null, 'STAFF'],
  [null, 'BARISTA', 'STAFF'],
])('a role stored with position %s and system role %s stands for %s', (position, systemRole, expected) => {
  expect(effectivePosition(position, systemRole)).toBe(expected);
});

test.each([
  ['PETUGAS', 'Petugas', 'Mekanik'],
  ['PETUGAS', 'PETUGAS', 'Mekanik'],
  ['PETUGAS', 'Montir', 'Montir'],
  ['CASHIER', 'Kasir', 'Kasir'],
  [null, 'Petugas', 'Petugas'],
])('a role of kind %s named %s is shown as %s', (systemRole, name, expected) => {
  expect(positionLabel(systemRole, name)).toBe(expected);
});

test('an unknown position counts as staff', () => {
  expect([positionTitle('MANAGER'), positionTitle('PILOT')]).toEqual(['Manajer', 'Staf']);
});
