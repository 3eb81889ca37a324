import type { AppDatabase } from '../../core/database/database.ts';
import { invalidError } from '../../core/errors.ts';
import { itemCareConfig } from './item-care.ts';

/** What a laundry notes of a photo besides. Customers see what came out clean on the page of their order. */
export function laundryPhotoNotes(database: AppDatabase, stage: string): { show_on_link: boolean } {
  if (stage === 'CHECK') throw invalidError('Jenis foto tidak valid');
  return { show_on_link: stage === 'DONE' && itemCareConfig(database).linkPhotos };
}
