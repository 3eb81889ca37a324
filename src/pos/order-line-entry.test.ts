import { expect, test } from 'vitest';
import { type FreeLineForm, freeLineFromForm } from './order-line-entry.ts';

const form: FreeLineForm = { kind: 'PART', description: ' Baut ', quantity: '0,8', unitPrice: '' };

test('a line written by hand may cost nothing', () => {
  expect(freeLineFromForm(form)).toEqual({ kind: 'PART', description: 'Baut', qtyMilli: 800, unitPrice: 0 });
  expect(freeLineFromForm({ ...form, quantity: '2.5', unitPrice: '15.000' })).toMatchObject({
    qtyMilli: 2500,
    unitPrice: 15_000,
  });
});

test.each<[Partial<FreeLineForm>, string]>([
  [{ kind: null, description: '', quantity: '' }, 'Pilih jasa atau part'],
  [{ description: '  ', quantity: '' }, 'Isi keterangan'],
  [{ quantity: '' }, 'Isi jumlah lebih dari 0'],
  [{ quantity: '0,000' }, 'Isi jumlah lebih dari 0'],
  [{ quantity: '0,0001' }, 'Isi jumlah lebih dari 0'],
  [{ quantity: '100000' }, 'Isi jumlah lebih dari 0'],
])('%o: %s', (change, message) => {
  expect(() => freeLineFromForm({ ...form, ...change })).toThrow(message);
});
