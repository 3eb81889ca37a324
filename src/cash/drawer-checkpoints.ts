import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { isAutoDailyDrawerSql } from '../core/shift-kinds.ts';
import { autoDrawerChain, type DrawerChain } from './drawer-chain.ts';

type ChangedRow = 'OLD' | 'NEW';

const ofDrawer = (shiftId: string): string =>
  `at > (SELECT opened_at FROM shifts WHERE id = ${shiftId} AND ${isAutoDailyDrawerSql})`;

/**
 * On what the cash in an outlet's drawer rests: the columns that decide, and which checkpoints a changed row has in its
 * past.
 */
const foundations: Record<string, { columns: string[]; isBefore: (row: ChangedRow) => string }> = {
  sales: { columns: ['shift_id', 'status', 'change_amount'], isBefore: (row) => ofDrawer(`${row}.shift_id`) },
  payments: {
    columns: ['sale_id', 'method', 'amount'],
    isBefore: (row) => ofDrawer(`(SELECT shift_id FROM sales WHERE id = ${row}.sale_id)`),
  },
  cash_movements: { columns: ['shift_id', 'type', 'amount'], isBefore: (row) => ofDrawer(`${row}.shift_id`) },
  refunds: {
    columns: ['shift_id', 'method', 'total', 'receivable_credit'],
    isBefore: (row) => ofDrawer(`${row}.shift_id`),
  },
  receivable_payments: {
    columns: ['at', 'amount', 'account_id', 'user_id'],
    isBefore: (row) => `at > ${row}.at`,
  },
  shifts: {
    columns: ['number', 'user_id', 'location_id', 'opened_at', 'closed_at', 'opening_cash', 'note'],
    isBefore: (row) => `at >= ${row}.opened_at`,
  },
  // Debts that were paid find their drawer by the account. One that took none, such as a new outlet's, changes nothing.
  cash_accounts: {
    columns: ['type', 'location_id'],
    isBefore: (row) =>
      `${row}.type = 'CASH_DRAWER' AND at > (SELECT min(at) FROM receivable_payments WHERE account_id = ${row}.id)`,
  },
  locations: { columns: ['is_default'], isBefore: (row) => `${row}.is_default = 1` },
};

/**
 * A checkpoint tells what lay in an outlet's drawer when a day began, so that nobody needs to add up the years before.
 * Whatever changes in its past deletes it, be it a void or a late sale of another device.
 */
export const drawerCheckpointsSchema = `
  CREATE TABLE IF NOT EXISTS drawer_checkpoints (
    location_id TEXT, at TEXT, cash INTEGER, PRIMARY KEY (location_id, at)
  ) WITHOUT ROWID;
  ${Object.entries(foundations)
    .flatMap(([table, { columns, isBefore }]) => {
      const forget = (event: string, when: string, ...rows: ChangedRow[]) =>
        `CREATE TRIGGER IF NOT EXISTS drawer_checkpoints_${table}_${event.slice(0, 6)} AFTER ${event} ON ${table} ${when}
         BEGIN DELETE FROM drawer_checkpoints WHERE ${rows.map(isBefore).join(' OR ')}; END;`;
      const changed = columns.map((column) => `OLD.${column} IS NOT NEW.${column}`).join(' OR ');
      return [
        forget('INSERT', '', 'NEW'),
        forget('UPDATE', `WHEN ${changed}`, 'OLD', 'NEW'),
        forget('DELETE', '', 'OLD'),
      ];
    })
    .join('\n')}`;

/**
 * Sets the checkpoints that are missing: between two days, once everything before is closed. All in one transaction:
 * on a phone each costs milliseconds, and after some changes years of days have lost theirs.
 */
export function keepDrawerCheckpoints(database: AppDatabase): void {
  runInTransaction(database, () => {
    const outlets = database.selectAll<{ id: string }>(
      `SELECT DISTINCT location_id AS id FROM shifts WHERE ${isAutoDailyDrawerSql}`,
    );
    for (const { id } of outlets) setCheckpoints(database, id, autoDrawerChain(database, id));
  });
}

/**
 * The outlet's daily drawers up to now. After a change in the past they can be years: who adds those up sets the
 * checkpoints again, so that nobody else has to. A few days can wait for `keepDrawerCheckpoints`.
 */
export function currentDrawerChain(database: AppDatabase, locationId: string): DrawerChain {
  const chain = autoDrawerChain(database, locationId);
  if (chain.size > 7) runInTransaction(database, () => setCheckpoints(database, locationId, chain));
  return chain;
}

function setCheckpoints(database: AppDatabase, locationId: string, chain: DrawerChain): void {
  const links = [...chain.values()];
  links.forEach(({ day, openedAt: at, cashBefore }, index) => {
    const before = links.slice(0, index);
    const isPossible =
      before.every((link) => link.day < day && link.openedAt < at && link.closedAt !== null) &&
      links.slice(index).every(({ openedAt }) => openedAt >= at);
    if (index === 0 || !isPossible) return;
    database.execute('INSERT OR IGNORE INTO drawer_checkpoints (location_id, at, cash) VALUES (?, ?, ?)', [
      locationId,
      at,
      cashBefore,
    ]);
  });
}
