import { forRight } from '../core/door.ts';
import { changeWorkshopDetails } from './change-details.ts';

/** What screens ask of this room. */
export const operations = {
  ...forRight('services.operate', { changeWorkshopDetails }),
};
