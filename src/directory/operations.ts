import { forAnybody, forRight, forSignedIn } from '../core/door.ts';
import { decidePendingPoint, loadPendingPoint } from './pending-point.ts';
import { loadPointProposal, proposePendingPoint } from './point-proposal.ts';
import { loadProfileEditor } from './profile-editor.ts';
import { listPublicCatalogItems, setPublicPriceItems, topSellingItemIds } from './public-price-items.ts';
import { findRegions, listOtherCountries, listVillages, nameRegions } from './regions/find-regions.ts';
import { saveMapProfile } from './save-profile.ts';

export const operations = {
  // The store that is being set up asks them too.
  ...forAnybody({ findRegions, listOtherCountries, listVillages, nameRegions }),
  ...forRight('catalog.view', { listPublicCatalogItems, topSellingItemIds }),
  ...forRight('catalog.manage', { setPublicPriceItems }),
  ...forSignedIn({
    decidePendingPoint,
    loadPendingPoint,
    loadPointProposal,
    loadProfileEditor,
    proposePendingPoint,
    saveMapProfile,
  }),
};
