import type { VehicleClass } from '../core/config/vehicle-types.ts';
import { groupThousands } from '../core/formats.ts';
import type { WorkshopSettings } from '../store/workshop-settings.ts';

/** Settings of two numbers that differ between motorcycles and cars. */
export type PairName = 'reminder' | 'warranty';

interface PairRules {
  title: string;
  /** In the order in which they are said. */
  fields: readonly { name: string; label: string; unit: string }[];
}

export const settingPairs: Record<PairName, PairRules> = {
  reminder: {
    title: 'Servis berikutnya',
    fields: [
      { name: 'km', label: 'Setiap ... km', unit: 'km' },
      { name: 'months', label: 'atau setiap ... bulan', unit: 'bulan' },
    ],
  },
  warranty: {
    title: 'Garansi jasa bawaan',
    fields: [
      { name: 'days', label: 'Garansi (hari)', unit: 'hari' },
      { name: 'km', label: 'Garansi (KM)', unit: 'km' },
    ],
  },
};

export const pairClasses = [
  { id: 'MOTOR', label: 'Motor' },
  { id: 'CAR', label: 'Mobil' },
] as const;

export function pairValue(
  settings: WorkshopSettings,
  pair: PairName,
  vehicleClass: VehicleClass,
  name: string,
): number {
  const values: Readonly<Record<string, number>> = settings[pair][vehicleClass];
  return values[name] ?? 0;
}

/** "Motor 2.000 km / 2 bulan · Mobil 5.000 km / 6 bulan" */
export const settingsPairText = (settings: WorkshopSettings, pair: PairName): string =>
  pairClasses
    .map(({ id, label }) => {
      const values = settingPairs[pair].fields.map(
        ({ name, unit }) => `${groupThousands(pairValue(settings, pair, id, name))} ${unit}`,
      );
      return `${label} ${values.join(' / ')}`;
    })
    .join(' · ');
