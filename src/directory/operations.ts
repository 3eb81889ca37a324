import { forSignedIn } from '../core/door.ts';
import { decidePendingPoint, loadPendingPoint } from './pending-point.ts';
import { loadPointProposal, proposePendingPoint } from './point-proposal.ts';
import { saveMapProfile } from './save-profile.ts';

export const operations = forSignedIn({
  decidePendingPoint,
  loadPendingPoint,
  loadPointProposal,
  proposePendingPoint,
  saveMapProfile,
});
