import { afterAll } from 'vitest';
import { closeStores } from './open-stores.ts';

// Vitest runs this again for each file of tests.
afterAll(closeStores);
