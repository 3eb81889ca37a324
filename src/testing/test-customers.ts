import { insertRow } from '../core/database/rows.ts';
import { uuidV7 } from '../core/ids.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import type { TestStore } from './test-store.ts';

/** Adds a customer as one that came from another device: nothing is checked and nobody is merged. */
export function addCustomer({ database }: TestStore, name: string, change: RowChange<'customers'> = {}): string {
  const id = (change.id as string | undefined) ?? uuidV7();
  const now = nowIso();
  insertRow(database, 'customers', { id, name, created_at: now, updated_at: now, ...change });
  return id;
}
