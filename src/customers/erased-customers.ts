import { memberIdOf } from '../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { findRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { nowIso } from '../core/time.ts';
import { forgetNamesInBookings } from './names-in-bookings.ts';

/** How somebody is called of whom nothing may be known any more. */
export const erasedName = 'Kontak (dihapus)';

const forgotten = { phone: null, email: null, address: null, notes: null, birth_date: null };

/** Forgets who customers are. Their records stay: the books rest on them, and so does what other devices still send. */
export function eraseCustomers(database: AppDatabase, ids: readonly string[]): void {
  const values = [JSON.stringify(ids)];
  forgetNamesInBookings(database, ids);
  updateWhere(
    database,
    'customers',
    { name: erasedName, ...forgotten, erased_at: nowIso() },
    'id IN (SELECT value FROM json_each(?))',
    values,
  );
  database.execute(
    `UPDATE audit_logs SET before_json = NULL, after_json = NULL, note = NULL
     WHERE entity = 'customers' AND entity_id IN (SELECT value FROM json_each(?)) AND ${namesSomebody}`,
    values,
  );
}

const namesSomebody = 'coalesce(before_json, after_json, note) IS NOT NULL';

/** A phone that hadn't heard of it may have changed such a customer since, and brings the name back. */
export function keepErased(database: AppDatabase): void {
  const known = database.selectAll<{ id: string }>(
    `SELECT id FROM customers WHERE erased_at IS NOT NULL
       AND (name <> ? OR coalesce(${Object.keys(forgotten).join(', ')}) IS NOT NULL OR EXISTS (
         SELECT 1 FROM audit_logs WHERE entity = 'customers' AND entity_id = customers.id AND ${namesSomebody}))`,
    [erasedName],
  );
  if (known.length === 0) return;
  runInTransaction(database, () =>
    eraseCustomers(
      database,
      known.map(({ id }) => id),
    ),
  );
}

/** Who can have a balance: neither everybody who gave no name, nor who was erased. */
export function balanceHolder(database: AppDatabase, customerId: string | null): string | null {
  const id = memberIdOf(customerId);
  return findRow(database, 'customers', id)?.name === erasedName ? null : id;
}
