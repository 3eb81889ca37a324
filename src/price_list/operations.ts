import { forRight } from '../core/door.ts';
import { loadItemWarranty, loadPartWarranties, setItemWarranty } from './item-warranty.ts';
import { loadPriceList } from './price-list.ts';
import { loadServicePackage, savePackageParts } from './save-package.ts';
import { saveServicePackage } from './save-service.ts';

/** What screens ask of this room. */
export const operations = {
  ...forRight('catalog.view', { loadPriceList }),
  ...forRight('catalog.manage', { saveServicePackage }),
  ...forRight('services.manage', {
    loadItemWarranty,
    loadPartWarranties,
    loadServicePackage,
    savePackageParts,
    setItemWarranty,
  }),
};
