import { forRight, forSignedIn } from '../core/door.ts';
import { compareBranches, exportBranchComparison } from './branch-comparison.ts';
import { loadDayClose, printDayClose } from './day-close.ts';
import { exportDrawerRecap, loadDrawerRecap, printDrawerRecap } from './drawer-recap.ts';

export const operations = {
  ...forRight('reports.view', { compareBranches, exportBranchComparison, loadDayClose, printDayClose }),
  // They decide by themselves: who leads the workshop sees its drawers too.
  ...forSignedIn({ exportDrawerRecap, loadDrawerRecap, printDrawerRecap }),
};
