import { listOutletRows } from './outlet-list.ts';
import { setUpStore } from './set-up-store.ts';

export const operations = { listOutletRows };
export const openOperations = { setUpStore };
