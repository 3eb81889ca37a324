/*
 * Gathers what the rest of the program may ask of the directory into one table, where each
 * function stands behind a door: for anybody, for holders of a right, or for whoever is signed in.
 * The doors wrap whole groups, so the access to a function is decided by the group in which it
 * stands here.
 */
import { forAnybody, forRight, forSignedIn } from '../core/door.ts';
import { loadListingStatus } from './listing-status.ts';
import { dismissMapReminder, loadMapReminder } from './map-reminder.ts';
import { listMapOutlets, loadMapStatus } from './map-status.ts';
import { putNewStoreOnMap } from './new-store-on-map.ts';
import { decidePendingPoint, loadPendingPoint } from './pending-point.ts';
import { loadPointProposal, proposePendingPoint } from './point-proposal.ts';
import { loadProfileEditor } from './profile-editor.ts';
import { confirmPublicConsent } from './public-consent.ts';
import {
  listPublicCatalogItems,
  listPublicPriceItems,
  setPublicPriceItems,
  topSellingItemIds,
} from './public-price-items.ts';
import { findRegions, listOtherCountries, listVillages, nameRegions } from './regions/find-regions.ts';
import { saveMapProfile } from './save-profile.ts';

/**
 * The short notation makes the name of a function the name of its operation, so renaming one
 * changes what callers must ask for. A name in two groups would get the door of the later one.
 */
export const operations = {
  // The store that is being set up asks them too.
  ...forAnybody({ findRegions, listOtherCountries, listVillages, nameRegions }),
  ...forRight(['catalog.view', 'catalog.manage'], { listPublicCatalogItems, listPublicPriceItems, topSellingItemIds }),
  ...forRight('catalog.manage', { setPublicPriceItems }),
  ...forSignedIn({
    confirmPublicConsent,
    decidePendingPoint,
    dismissMapReminder,
    listMapOutlets,
    loadListingStatus,
    loadMapReminder,
    loadMapStatus,
    loadPendingPoint,
    loadPointProposal,
    loadProfileEditor,
    proposePendingPoint,
    putNewStoreOnMap,
    saveMapProfile,
  }),
};
