import { beforeAll, expect, test, vi } from 'vitest';
import type { PublicProfileAnswer } from '../../src/core/server-api/directory.ts';
import type { MapProfile } from '../../src/directory/map-profile.ts';
import { createRoutes } from '../routes.ts';
import { readSettings } from '../settings.ts';
import { publicProfileOf } from '../testing/public-profile.ts';
import { database } from '../testing/test-database.ts';
import { openStore, startServer, type TestDevice } from '../testing/test-server.ts';
import { createPages } from './pages.ts';

let device: TestDevice;
beforeAll(async () => {
  device = await openStore(startServer());
});

async function publish(businessName: string, change?: Partial<MapProfile>): Promise<string> {
  const profile = publicProfileOf(businessName, change);
  const { results } = await device.ask<PublicProfileAnswer>('POST', 'devices/public-profile', profile);
  const [result] = results;
  if (result?.state !== 'LISTED') throw new Error(result?.stateReason);
  return `/toko/${result.citySlug}/${result.slug}`;
}

const visit = (address: string) => createPages(database).request(address);
const read = async (address: string) => (await visit(address)).text();

test('a listed outlet has a page that tells what customers want to know', async () => {
  const address = await publish('Bengkel Ani & Co', {
    whatsapp: '+6281234567890',
    social: { instagram: 'bengkel.ani' },
    amenities: ['WIFI'],
  });
  expect(address).toMatch(/^\/toko\/kota-bandung\/bengkel-ani-co-[0-9a-f]{12}$/);
  const page = await read(address);
  for (const text of [
    '<h1>Bengkel Ani &amp; Co</h1>',
    'Bengkel motor',
    'Jl. Merdeka 1, Sukasari, Kota Bandung, Jawa Barat',
    'https://wa.me/6281234567890',
    'query=-6.914744,107.609810',
    '<span>Senin</span><span>08:00–17:00</span>',
    '<span>Selasa</span><span>Libur</span>',
    '<span>Ganti oli</span><span>Rp50.000 / Pcs</span>',
    '<span>Servis</span><span>Mulai dari Rp75.000</span>',
    'Wi-Fi',
  ]) {
    expect(page).toContain(text);
  }
  expect(page).not.toContain('Tutup sementara');
});

test('what a shop writes is text and nothing else', async () => {
  const page = await read(await publish('<script>alert(1)</script>', { description: '"><img src=x>' }));
  expect(page).not.toMatch(/<script|<img/);
});

test('who hides the exact place is found by the district alone', async () => {
  const page = await read(await publish('Rumah Ani', { hideExact: true, landmark: 'Sebelah masjid' }));
  expect(page).toContain('Sukasari');
  expect(page).not.toMatch(/Merdeka|masjid|-6\.9/);
});

test('whether an outlet is open now goes by its own clock', async () => {
  const papua = {
    region: { id: null, code: '91', name: 'Papua' },
    city: { id: null, code: '91.71', name: 'Kota Jayapura' },
    area: { id: null, code: '91.71.01', name: 'Jayapura Utara' },
  };
  // A Monday: half past three in Jakarta, half past five in Jayapura.
  vi.setSystemTime('2026-03-02T08:30:00Z');
  expect(await read(await publish('Bengkel Ani', papua))).toContain('Tutup, buka Senin 08:00');
  expect(await read(await publish('Bengkel Ani'))).toContain('Buka sekarang, sampai 17:00');
});

test('a closed outlet opens again when it is morning there, not in London', async () => {
  vi.setSystemTime('2026-03-05T16:59:00Z');
  const address = await publish('Bengkel Ani', { tempClosedUntil: '2026-03-05', tempClosedNote: 'Mudik' });
  expect(await read(address)).toContain('Tutup sementara sampai Kamis 5 Mar 2026. Mudik');
  vi.setSystemTime('2026-03-05T17:00:00Z');
  expect(await read(address)).not.toContain('Tutup sementara');
});

test('a link outlives another name, but not the listing', async () => {
  const address = await publish('Bengkel Ani');
  expect(await publish('Bengkel Budi')).not.toBe(address);
  expect(await read(address)).toContain('<h1>Bengkel Budi</h1>');
  // What can't be shown is told, and taken off.
  await expect(publish('Bengkel Budi', { area: null })).rejects.toThrow('Pilih kecamatan');
  const missing = await visit(address);
  expect([missing.status, await missing.text()]).toEqual([404, expect.stringContaining('Halaman ini tidak ada')]);
  expect((await visit('/toko/x/%00')).status).toBe(404);
});

test('a shop that says nothing for weeks is hidden until it is heard of again', async () => {
  vi.setSystemTime('2026-03-05T03:00:00Z');
  const address = await publish('Bengkel Ani');
  const day = 86_400_000;
  vi.setSystemTime(Date.now() + 27 * day);
  expect((await visit(address)).status).toBe(200);
  vi.setSystemTime(Date.now() + 2 * day);
  expect((await visit(address)).status).toBe(404);
  expect(await publish('Bengkel Ani')).toBe(address);
  expect((await visit(address)).status).toBe(200);
});

test('who reads page after page has to wait, and nobody else', async () => {
  const server = createRoutes({ database, settings: readSettings({}) });
  const visitFrom = async (remoteAddress: string) =>
    (await server.request('/toko/bandung/none', {}, { incoming: { socket: { remoteAddress } } })).status;
  const greedy = await Promise.all(Array.from({ length: 101 }, () => visitFrom('203.0.113.7')));
  expect([greedy.at(0), greedy.at(-1), await visitFrom('203.0.113.8')]).toEqual([404, 429, 404]);
});

test('a damaged profile is refused', async () => {
  const profile = publicProfileOf('Bengkel Ani');
  const [outlet] = profile.outlets;
  const damaged = { ...profile, outlets: [{ ...outlet, profile: { public_name: 7 } }] };
  await expect(device.ask('POST', 'devices/public-profile', damaged)).rejects.toThrow('VALIDATION');
});
