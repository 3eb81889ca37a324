import { readdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';

/** From the ground up: each room knows only those before it. */
const rooms = [
  'platform',
  'core',
  'screen_pieces',
  'sync',
  'printing',
  'staff',
  'store',
  'inventory',
  'catalog',
  'cash',
  'customers',
  'purchasing',
  'finance',
  'receivables',
  'pos',
  'sales',
  'price_list',
  'service_orders',
  'workshop',
  'commissions',
  'reports',
  'data_io',
  'directory',
  'support',
  'updates',
  'service-worker',
  'app',
  'testing',
];

const floorOf = (file: string): number => rooms.indexOf(file.split('/')[0] as string);

/** A screen may open any other. */
const isRoomsScreen = (file: string): boolean => file.includes('/screens/');

test('no room knows one above it', () => {
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' }).filter(
    (file) => /\.tsx?$/.test(file) && !file.endsWith('.test.ts'),
  );
  const wrongWays = files.flatMap((file) => {
    const imports = readFileSync(join('src', file), 'utf8').matchAll(/\b(?:from|import)\b[\s(]*'(\.[^']+)'/g);
    const used = Array.from(imports, ([, path]) => join(dirname(file), path as string));
    const isTooHigh = (other: string) => floorOf(other) > floorOf(file) && !isRoomsScreen(file);
    return used.filter(isTooHigh).map((other) => `${file} uses ${other}`);
  });
  const withoutFloor = files.filter((file) => floorOf(file) === -1);
  expect({ wrongWays, withoutFloor }).toEqual({ wrongWays: [], withoutFloor: [] });
});
