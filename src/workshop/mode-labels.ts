import type { WorkshopMode } from '../core/identity.ts';

export const workshopModeLabels: Readonly<Record<WorkshopMode, string>> = {
  MOTOR: 'Bengkel motor',
  CAR: 'Bengkel mobil',
  BOTH: 'Motor & mobil',
};
