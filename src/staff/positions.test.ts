/*
 * Pins down which position a stored role stands for and what it is called on screen, with one
 * table for each and two checks of single positions.
 */
import { expect, test } from 'vitest';
import { effectivePosition, positionHere, positionLabel, positionTitle } from './positions.ts';

// A known system role wins over the stored position; OWNER as a mere position, like an unknown
// one, falls back to STAFF.
test.each([
  ['GUDANG', 'CASHIER', 'CASHIER'],
  ['COURIER', null, 'COURIER'],
  ['OWNER', null, 'STAFF'],
  ['PILOT', null, 'STAFF'],
  [null, 'BARISTA', 'STAFF'],
])('a role stored with position %s and system role %s stands for %s', (position, systemRole, expected) => {
  expect(effectivePosition(position, systemRole)).toBe(expected);
});

// "Petugas (2)" splits into a known title and its number, so only the title is translated; "Malam"
// is no title and stays whole.
test.each([
  ['PETUGAS', 'Petugas', 'Mekanik'],
  ['PETUGAS', 'PETUGAS', 'Mekanik'],
  ['PETUGAS', 'Montir', 'Montir'],
  ['CASHIER', 'Kasir', 'Kasir'],
  [null, 'Petugas', 'Petugas'],
  [null, 'Petugas (2)', 'Mekanik (2)'],
  [null, 'Malam (2)', 'Malam (2)'],
])('a role of kind %s named %s is shown as %s', (systemRole, name, expected) => {
  expect(positionLabel(systemRole, name)).toBe(expected);
});

test('the position of a mechanic is called like the role', () => {
  expect(['PETUGAS', 'CASHIER'].map(positionHere)).toEqual(['Mekanik', 'Kasir']);
});

test('an unknown position counts as staff', () => {
  expect([positionTitle('MANAGER'), positionTitle('PILOT')]).toEqual(['Manajer', 'Staf']);
});
