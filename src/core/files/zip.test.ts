/*
 * Checks that an archive from storedZip can be read back with the same names, contents and order.
 */
import { utf8ToBytes } from '@noble/hashes/utils.js';
import { expect, test } from 'vitest';
import { readZip } from '../../testing/written-files.ts';
import { storedZip } from './zip.ts';

test('other programs find every entry whole and in its order', async () => {
  // One entry comes in two pieces that must join up, and one has none.
  const zip = storedZip([
    { name: 'BACA-SAYA.txt', data: [utf8ToBytes('Halo')] },
    { name: 'lengkap/items.csv', data: [utf8ToBytes('id,name\n'), utf8ToBytes('1,Oli\n')] },
    { name: 'kosong.txt', data: [] },
  ]);
  // Spread into a list of pairs, so that the order counts too.
  expect([...(await readZip(zip))]).toEqual([
    ['BACA-SAYA.txt', 'Halo'],
    ['lengkap/items.csv', 'id,name\n1,Oli\n'],
    ['kosong.txt', ''],
  ]);
});
