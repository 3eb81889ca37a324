import type { AppDatabase } from '../core/database/database.ts';
import { findRow, insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { stableTextId } from '../core/ids.ts';
import type { Row } from '../core/schema/contract.ts';
import { isAutoDailyDrawer } from '../core/shift-kinds.ts';
import { writeSilently } from '../core/sync-settings.ts';
import type { Upgrade } from '../core/upgrades.ts';
import { idsByTable, type RowIds, type StoredSum, selectOf } from '../sync/stored-sums.ts';
import { ensureOutletDrawerAccount } from './cash-accounts.ts';
import { cashMovedInShift } from './cash-moved.ts';
import { differenceEntry } from './count-result.ts';
import { expectedByToday, selectCounts } from './counted-cash.ts';
import { countDifferenceReason } from './drawer-summary.ts';

// What somebody has counted holds from that moment. Cash that had come or gone by then, but is heard of only later, from
// another phone or by a receipt that was forgotten, changes by how much the books were wrong, and not what lay there.
// Each phone works that out by itself, from the same rows, and finds the same.

/** A difference that somebody answers for, and by how much it turned out to be another one. */
interface LateCash {
  /** Of the count. */
  id: string;
  at: string;
  userId: string | null;
  difference: number;
  correction: number;
  accountId: string;
  refType: 'cash_count' | 'shift_close';
  refId: string;
}

/** Whoever answered for what wasn't missing answers for it no longer. What is missing besides is in nobody's name. */
function bookCorrection(database: AppDatabase, drawer: Row<'shifts'>, late: LateCash): void {
  const { difference, correction, userId } = late;
  const isRelief = difference * correction < 0;
  const relief = isRelief ? Math.sign(correction) * Math.min(Math.abs(difference), Math.abs(correction)) : 0;
  bookEntry(database, drawer, late, stableTextId(`late-cash|${late.id}|own`), relief, userId);
  bookEntry(database, drawer, late, stableTextId(`late-cash|${late.id}`), correction - relief, null);
}

function bookEntry(
  database: AppDatabase,
  drawer: Row<'shifts'>,
  { at, accountId, refType, refId }: LateCash,
  id: string,
  difference: number,
  userId: string | null,
): void {
  const { direction, category, amount } = differenceEntry(difference);
  const isInDrawer = isAutoDailyDrawer(drawer);
  const [booked, moved] = [findRow(database, 'account_transactions', id), findRow(database, 'cash_movements', id)];
  const signed = (sum: number, type: string) => (type === 'IN' ? sum : -sum);
  // A phone that sends all that it has sends these, too, and they may be outdated.
  const isRight =
    (booked ? signed(booked.amount, booked.direction) : 0) === difference &&
    (moved ? signed(moved.amount, moved.type) : 0) === (isInDrawer ? difference : 0) &&
    // Where two have closed one shift, the other's end may be the one that counts.
    (!booked || (booked.at === at && booked.user_id === userId));
  if (isRight) return;
  for (const table of ['cash_movements', 'account_transactions']) {
    database.execute(`DELETE FROM ${table} WHERE id = ?`, [id]);
  }
  if (amount === 0) return;
  const reason = `${countDifferenceReason} (disesuaikan)`;
  const entry = { id, at, amount, user_id: userId, created_at: at };
  if (isInDrawer) {
    insertRow(database, 'cash_movements', { ...entry, shift_id: drawer.id, type: direction, reason });
  }
  insertRow(database, 'account_transactions', {
    ...entry,
    account_id: accountId,
    direction,
    category,
    ref_type: refType,
    ref_id: refId,
    note: reason,
    location_id: drawer.location_id,
  });
}

/** SQL for what rests on the rows of a table, as `selectOf` takes it. */
type RestingOn = Readonly<Record<string, readonly string[]>>;

function findResting(database: AppDatabase, rows: RowIds, restingOn: RestingOn): string[] {
  const known = new Map([...rows, ['receivable_payments', debtPayments(database, rows)]]);
  return Object.entries(restingOn).flatMap(([table, values]) =>
    values.flatMap((value) => selectOf(database, table, known.get(table), value)),
  );
}

/** Also those that find their drawer only now: its account, or the outlet of that, may come later than they did. */
function debtPayments(database: AppDatabase, rows: RowIds): readonly string[] {
  const [payments = [], accounts = [], outlets = []] = ['receivable_payments', 'cash_accounts', 'locations'].map(
    (table) => rows.get(table),
  );
  if (accounts.length + outlets.length === 0) return payments;
  const found = database.selectAll<{ id: string }>(
    `SELECT id FROM receivable_payments WHERE account_id IN (
       SELECT id FROM cash_accounts WHERE id IN (SELECT value FROM json_each(?)) OR location_id IS NULL AND ?)`,
    [JSON.stringify(accounts), outlets.length > 0],
  );
  return [...payments, ...found.map(({ id }) => id)];
}

/** Where several rest on one row: SQL that takes the ids of the rows. */
const findAll = (database: AppDatabase, sql: string, ids: readonly string[] = []): string[] =>
  ids.length === 0 ? [] : database.selectAll<{ id: string }>(sql, [JSON.stringify(ids)]).map(({ id }) => id);

/** The first count of an outlet's daily drawers after something has happened. */
const nextCountSql = (locationId: string, at: string, isAfter = '>='): string =>
  `(SELECT a.id FROM audit_logs a WHERE a.action = 'CASH_COUNT' AND a.location_id = ${locationId} AND a.at ${isAfter} ${at}
    ORDER BY a.at, a.id LIMIT 1)`;

const outletOf = (shiftId: string): string => `(SELECT location_id FROM shifts WHERE id = ${shiftId})`;

const countsRestingOn: RestingOn = {
  audit_logs: [
    "iif(action = 'CASH_COUNT', id, NULL)",
    `iif(action = 'CASH_COUNT', ${nextCountSql('audit_logs.location_id', 'audit_logs.at', '>')}, NULL)`,
  ],
  account_transactions: ["iif(ref_type = 'cash_count', ref_id, NULL)"],
  sales: ['at', 'voided_at'].map((at) => nextCountSql('sales.location_id', `sales.${at}`)),
  payments: [nextCountSql('(SELECT location_id FROM sales WHERE id = payments.sale_id)', 'payments.at')],
  shifts: [nextCountSql('shifts.location_id', 'shifts.closed_at')],
  cash_movements: [nextCountSql(outletOf('cash_movements.shift_id'), 'cash_movements.at')],
  refunds: [nextCountSql(outletOf('refunds.shift_id'), 'refunds.at')],
  receivable_payments: [
    nextCountSql(
      `(SELECT coalesce(location_id, (SELECT id FROM locations WHERE is_default = 1)) FROM cash_accounts
        WHERE id = receivable_payments.account_id)`,
      'receivable_payments.at',
    ),
  ],
};

/**
 * A shift tells whose drawer the money of its time has come to. By a clock that is behind, a drawer may have been counted
 * before it was opened.
 */
const countsOfShifts = `SELECT a.id FROM shifts s JOIN audit_logs a ON a.action = 'CASH_COUNT'
    AND a.location_id = s.location_id AND a.at BETWEEN s.opened_at AND coalesce(s.closed_at, '~')
  WHERE s.id IN (SELECT value FROM json_each(?1))
  UNION SELECT id FROM audit_logs
  WHERE action = 'CASH_COUNT' AND entity = 'shifts' AND entity_id IN (SELECT value FROM json_each(?1))`;

/** The differences that counts of daily drawers have found. */
export const drawerCountSums: StoredSum = {
  find: (database, rows) => [
    ...findResting(database, rows, countsRestingOn),
    ...findAll(database, countsOfShifts, rows.get('shifts')),
  ],
  recount(database, countIds) {
    const ids = JSON.stringify(countIds);
    for (const count of selectCounts(database, 'id IN (SELECT value FROM json_each(?)) ORDER BY at, id', [ids])) {
      const { id, at, userId, expected, counted } = count;
      const drawer = findRow(database, 'shifts', count.drawerId);
      if (!drawer) continue;
      bookCorrection(database, drawer, {
        ...{ id, at, userId, refType: 'cash_count', refId: id },
        accountId: ensureOutletDrawerAccount(database, drawer.location_id),
        difference: counted - expected,
        correction: expected - expectedByToday(database, count),
      });
    }
  },
};

const shiftsRestingOn: RestingOn = {
  shifts: ['id'],
  sales: ['shift_id'],
  payments: ['(SELECT shift_id FROM sales WHERE id = payments.sale_id)'],
  cash_movements: ['shift_id'],
  refunds: ['shift_id'],
  account_transactions: ["iif(ref_type = 'shift_close', ref_id, NULL)"],
};

/** Debts paid to a cashier name no shift: their time tells. Where a clock was wrong, several may claim one. */
const shiftsOfPayments = `SELECT s.id FROM receivable_payments p JOIN shifts s ON s.user_id = p.user_id
    AND p.at BETWEEN s.opened_at AND coalesce(s.closed_at, '~')
  WHERE p.id IN (SELECT value FROM json_each(?))`;

/** What should have been there when a cashier closed a shift, less what they knew of. */
const lateCashOf = (database: AppDatabase, shift: Row<'shifts'>): number =>
  shift.known_cash === null ? 0 : cashMovedInShift(database, shift) - shift.known_cash;

/** The differences that cashiers' shifts have ended with. What somebody has signed stays in the shift's own row. */
export const shiftCountSums: StoredSum = {
  find: (database, rows) => [
    ...findResting(database, rows, shiftsRestingOn),
    ...findAll(database, shiftsOfPayments, debtPayments(database, rows)),
  ],
  recount(database, shiftIds) {
    const shifts = database.selectAll<Row<'shifts'>>(
      "SELECT * FROM shifts WHERE id IN (SELECT value FROM json_each(?)) AND status = 'CLOSED' AND known_cash IS NOT NULL",
      [JSON.stringify(shiftIds)],
    );
    for (const shift of shifts) {
      const { id } = shift;
      const booked = findRow(database, 'account_transactions', shiftCloseEntryId(id));
      const difference = booked === null ? 0 : booked.direction === 'IN' ? booked.amount : -booked.amount;
      bookCorrection(database, shift, {
        ...{ id, at: shift.closed_at as string, refType: 'shift_close', refId: id, difference },
        userId: booked?.user_id ?? null,
        accountId: booked?.account_id ?? ensureOutletDrawerAccount(database, shift.location_id),
        correction: (shift.cash_diff ?? 0) - lateCashOf(database, shift) - difference,
      });
    }
  },
};

/** The owner may close a shift on another phone, which hasn't heard that its cashier did. */
export const shiftCloseEntryId = (shiftId: string): string => stableTextId(`shift-close|${shiftId}`);

/**
 * The difference of a cashier's shift by all that is known today, as SQL about a row of `shifts`. That is what lies on the
 * account, where an earlier version hasn't closed it.
 */
export const shiftDifferenceSql = `iif(shifts.known_cash IS NULL, shifts.cash_diff,
  (SELECT coalesce(sum(iif(direction = 'IN', amount, -amount)), 0) FROM account_transactions
   WHERE ref_type = 'shift_close' AND ref_id = shifts.id))`;

/** The same for one of them; null while it is open. */
export function shiftDifference(database: AppDatabase, shiftId: string): number | null {
  const { difference } = database.selectOne(`SELECT ${shiftDifferenceSql} AS difference FROM shifts WHERE id = ?`, [
    shiftId,
  ]) as { difference: number | null };
  return difference;
}

/** For who notes here what happened before a count: other devices find the same by themselves. */
export function correctCounts(database: AppDatabase, rows: RowIds): void {
  writeSilently(database, () => {
    for (const sum of [drawerCountSums, shiftCountSums]) sum.recount(database, sum.find(database, rows, 'after'));
  });
}

/** Earlier versions take what others have counted as it is, and correct nothing. */
export const countedCashUpgrade: Upgrade = {
  key: 'upgrade_counted_cash',
  needsStore: false,
  run(database) {
    const idsOf = (sql: string) => database.selectAll<{ id: string }>(sql).map(({ id }) => id);
    // The plus keeps SQLite on the index of counts.
    const counts = idsOf(`SELECT id FROM audit_logs WHERE action = 'CASH_COUNT' AND +at >=
      (SELECT min(+at) FROM audit_logs WHERE action = 'CASH_COUNT' AND after_json ->> '$.known' IS NOT NULL)`);
    const shifts = idsOf('SELECT id FROM shifts WHERE known_cash IS NOT NULL');
    writeSilently(database, () => {
      drawerCountSums.recount(database, counts);
      shiftCountSums.recount(database, shifts);
    });
  },
};

/** While this phone's clock was behind, it may have booked cash before counts that it knew of: the others will find it so. */
export function correctByOwnRows(database: AppDatabase): void {
  const unsent = database.selectAll<{ table: string; id: string }>(
    `SELECT table_name AS "table", row_id AS id FROM sync_outbox
     WHERE table_name IN (SELECT value FROM json_each(?)) ORDER BY id DESC LIMIT 2000`,
    [JSON.stringify([...new Set([countsRestingOn, shiftsRestingOn].flatMap(Object.keys))])],
  );
  if (unsent.length > 0) runInTransaction(database, () => correctCounts(database, idsByTable(unsent)));
}
