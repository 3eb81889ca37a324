import { insertRow } from '../core/database/rows.ts';
import { uuidV7 } from '../core/ids.ts';
import { nextDocumentNumber } from '../core/numbers.ts';
import type { RowChange } from '../core/schema/contract.ts';
import { nowIso } from '../core/time.ts';
import type { TestStore } from './test-store.ts';

/** A debt of 100,000 from before the customer was in this app, unless the change says otherwise. */
export function addReceivable(
  { database }: TestStore,
  customerId: string,
  change: RowChange<'receivables'> = {},
): string {
  const id = uuidV7();
  const at = nowIso();
  insertRow(database, 'receivables', {
    id,
    number: nextDocumentNumber(database, 'AR'),
    customer_id: customerId,
    at,
    amount: 100_000,
    created_at: at,
    updated_at: at,
    ...change,
  });
  return id;
}

/** Somebody in the debt book, as the server sends it. */
export function addDebtContact({ database }: TestStore, change: RowChange<'utang_contacts'>): string {
  const id = uuidV7();
  const now = nowIso();
  insertRow(database, 'utang_contacts', { id, created_at: now, updated_at: now, ...change });
  return id;
}

/** What a debtor has sent through the page with their debts. */
export function addLinkRequest(
  { database }: TestStore,
  contactId: string | null,
  kind: string,
  { payload, ...change }: RowChange<'utang_link_requests'> & { payload?: object } = {},
): string {
  const id = uuidV7();
  const at = nowIso();
  const stamps = { at, created_at: at, updated_at: at };
  const payload_json = payload && JSON.stringify(payload);
  insertRow(database, 'utang_link_requests', { id, contact_id: contactId, kind, payload_json, ...stamps, ...change });
  return id;
}
