import { updateSyncSettings } from '../core/sync-settings.ts';
import type { OutletInput } from '../store/outlet-input.ts';
import type { TestStore } from './test-store.ts';

/** An outlet as the form gives it, with nothing but a name and a code. */
export const outletInput = (change: Partial<OutletInput> = {}): OutletInput => ({
  name: 'Cimahi',
  type: 'STORE',
  code: 'CMH',
  address: '',
  phone: '',
  latitude: null,
  longitude: null,
  pickupEnabled: true,
  pickupRadiusKm: null,
  managerUserId: null,
  email: '',
  receiptHeader: '',
  receiptFooter: '',
  openingHoursJson: null,
  priceOverride: null,
  ...change,
});

/** As if the device "H2" shared the store with others. */
export const syncAs = ({ database }: TestStore, deviceCode: string | null): void =>
  void updateSyncSettings(database, { enabled: true, deviceCode });
