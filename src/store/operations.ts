import { forAnybody, forSignedIn } from '../core/door.ts';
import { listOutletRows } from './outlet-list.ts';
import { setUpStore } from './set-up-store.ts';

export const operations = {
  ...forAnybody({ setUpStore }),
  ...forSignedIn({ listOutletRows }),
};
