import { groupThousands } from '../core/formats.ts';

/** How long something is good for: until the first of both has passed. */
export interface WarrantyTerm {
  /** Null leaves it to the workshop's own rule; 0 is no limit. */
  days: number | null;
  km: number | null;
}

/** "90 hari atau 10.000 km" */
export const warrantyTermText = ({ days, km }: WarrantyTerm): string =>
  [days && `${days} hari`, km && `${groupThousands(km)} km`].filter(Boolean).join(' atau ') || 'Tanpa garansi';
