import type { PublicProfileRequest } from '../../src/core/server-api/directory.ts';
import { type MapProfile, mapProfileToColumns } from '../../src/directory/map-profile.ts';
import { newMapProfile } from '../../src/directory/new-profile.ts';

export const listedProfile: MapProfile = {
  ...newMapProfile('WORKSHOP'),
  listed: true,
  region: { id: null, code: '32', name: 'Jawa Barat' },
  city: { id: null, code: '32.73', name: 'Kota Bandung' },
  area: { id: null, code: '32.73.01', name: 'Sukasari' },
  latitudeE6: -6_914_744,
  longitudeE6: 107_609_810,
};

/** A store with one listed outlet, as its device tells of it. */
export const publicProfileOf = (businessName: string, change: Partial<MapProfile> = {}): PublicProfileRequest => ({
  app: 'workshop',
  appVersion: '1',
  business: { name: businessName, paymentMethods: [] },
  outlets: [
    {
      locationId: 'outlet',
      updatedAt: '2026-01-01T00:00:00.000Z',
      listed: true,
      profile: {
        ...mapProfileToColumns({ ...listedProfile, ...change }),
        name: 'Toko Utama',
        type: 'STORE',
        address: 'Jl. Merdeka 1',
        phone: '022 123456',
        opening_hours_json: '{"mon":{"open":"08:00","close":"17:00"}}',
        public_consent_version: 2,
      },
      prices: [
        { itemId: 'i1', name: 'Ganti oli', unit: 'Pcs', price: 50_000, variants: [] },
        {
          itemId: 'i2',
          name: 'Servis',
          unit: null,
          price: 75_000,
          variants: [
            { name: 'Bebek', price: 75_000 },
            { name: 'Sport', price: 120_000 },
          ],
        },
      ],
    },
  ],
});
