import { forSignedIn } from '../core/door.ts';
import { decidePendingPoint, loadPendingPoint } from './pending-point.ts';
import { loadPointProposal, proposePendingPoint } from './point-proposal.ts';

export const operations = forSignedIn({ decidePendingPoint, loadPendingPoint, loadPointProposal, proposePendingPoint });
