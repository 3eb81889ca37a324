import { allTables } from '../../src/core/schema/contract.ts';
import type { TableDefinition } from '../../src/core/schema/table.ts';
import type { Change } from '../../src/core/server-api/sync.ts';
import {
  endingPart,
  hasEnded,
  isSame,
  latestTimes,
  millisecondsOf,
  nextUpdatedAt,
  type PartTimes,
  type RowData,
  takeParts,
  timeOfPart,
  wholeRow,
} from '../../src/sync/merge-rows.ts';

/**
 * A store's log holds the newest version of each row, whatever it means, deletes too. These rules say which version that
 * is when devices with wrong clocks, lost answers and restored backups send what they have. Only taken together do they
 * make all devices end with the same rows: who changes one lets thousands of random devices try it, with
 * `RUNS=1000 npx vitest run server/sync`.
 */
export interface LoggedRow extends Change {
  /** Its place in the log. A page of the log goes on where the last one ended. */
  seq: number;
  /** The device that has the row in exactly this version; null when none can be sure to. */
  deviceId: string | null;
  sentBy: string;
  /** For each device the time of the last version that was taken from it, by its own clock. */
  sentAt: Record<string, string>;
  /** When the parts of the row were last changed. */
  changedAt: PartTimes;
}

/**
 * What the log holds after a device has sent a change: that version, the one that it had, or what both become together.
 * Null when it was a repeat and nothing is to be done. What the sender doesn't have in exactly that form is handed out
 * to it, too.
 */
export function takeChange(
  logged: LoggedRow | undefined,
  change: Change,
  deviceId: string,
  seq: number,
): { row: LoggedRow; isStale: boolean } | null {
  const { changedAt = { [wholeRow]: change.updatedAt }, formerAt, ...version } = change;
  const sentAt = { ...logged?.sentAt, [deviceId]: change.updatedAt };
  const sent: LoggedRow = { ...version, changedAt, seq, deviceId, sentBy: deviceId, sentAt };
  if (!logged) return { row: sent, isStale: false };
  if (logged.op === change.op && isSame(logged.data, change.data)) return null;
  if (hasData(logged) && hasData(sent) && hasOwnTime(sent)) return mergeVersions(logged, sent, formerAt);

  if (isStale(logged, change, deviceId)) {
    // Even where the logged version was the sender's own, it has another one by now.
    const holder = logged.deviceId === deviceId ? null : logged.deviceId;
    return { row: completed({ ...logged, seq, deviceId: holder }, sent), isStale: true };
  }
  if (timeOf(change.updatedAt) <= timeOf(logged.updatedAt)) sent.updatedAt = nextUpdatedAt(logged.updatedAt);
  return { row: completed(sent, logged), isStale: false };
}

/** A row with the columns that only its other version has: who doesn't know them hasn't changed them. */
function completed(row: LoggedRow, other: LoggedRow): LoggedRow {
  if (!hasData(row) || !hasData(other) || Object.keys(other.data).every((column) => column in row.data)) return row;
  return { ...row, data: { ...other.data, ...row.data }, deviceId: null };
}

type Version = LoggedRow & { data: RowData };

const hasData = (row: LoggedRow): row is Version => row.data !== null;

/** Of each part the version that was changed last. */
function mergeVersions(
  logged: Version,
  sent: Version,
  formerAt: string | undefined,
): { row: LoggedRow; isStale: boolean } {
  const table = tableOf(logged);
  // The sender knows a later version than the log, which has gone back to a backup: all that it has counts.
  const isLost = timeOf(formerAt) > timeOf(logged.updatedAt);
  const changedAt = isLost ? latestTimes(sent.changedAt, { [wholeRow]: String(formerAt) }) : sent.changedAt;

  const end = hasEnded(table, logged.data) === hasEnded(table, sent.data) ? null : endingPart(table);
  const isTaken = (part: string) =>
    part === end
      ? hasEnded(table, sent.data)
      : (timeOfPart(table, changedAt, part) ?? -1) > (timeOfPart(table, logged.changedAt, part) ?? 0);
  const taken = keepSticky(table, takeParts(table, logged.data, sent.data, isTaken), logged, { ...sent, changedAt });
  // An earlier version of the app may have written the logged one, without columns that it doesn't know.
  const merged = { ...sent.data, ...taken, ...earliestTimes(table, logged.data, sent.data) };

  const times = latestTimes(logged.changedAt, changedAt);
  const isSenders = isSame({ ...merged, updated_at: null }, { ...sent.data, updated_at: null });
  if (isSenders && timeOf(sent.updatedAt) > timeOf(logged.updatedAt)) {
    return { row: { ...sent, changedAt: times }, isStale: false };
  }
  const isStale = isSame(merged, logged.data);
  // Who sends the whole store again takes a row's time for that of its last change, so it moves on only where it must.
  const isLater = isStale && timeOf(logged.updatedAt) > timeOf(sent.updatedAt);
  const updatedAt = isLater ? logged.updatedAt : nextUpdatedAt(logged.updatedAt, sent.updatedAt);
  const row = { ...sent, data: { ...merged, updated_at: updatedAt }, updatedAt, deviceId: null, changedAt: times };
  return { row, isStale };
}

/** Only who changes just such a column may empty it: a whole row may come from who hasn't heard of its value. */
function keepSticky(table: TableDefinition, merged: RowData, logged: Version, sent: Version): RowData {
  const kept: Record<string, unknown> = {};
  for (const column of table.merge?.sticky ?? []) {
    const [emptied, filled] = logged.data[column] ? [sent, logged] : [logged, sent];
    const isMeant = column in emptied.changedAt;
    if (filled.data[column] && !merged[column] && !isMeant && timeOfPart(table, sent.changedAt, column) !== null)
      kept[column] = filled.data[column];
  }
  return { ...merged, ...kept };
}

function earliestTimes({ merge }: TableDefinition, logged: RowData, sent: RowData): RowData {
  const isEarlier = (column: string) => (millisecondsOf(logged[column]) ?? 0) < (millisecondsOf(sent[column]) ?? 0);
  return Object.fromEntries(
    (merge?.earliest ?? []).map((column) => [column, (isEarlier(column) ? logged : sent)[column]]),
  );
}

function isStale(logged: LoggedRow, change: Change, deviceId: string): boolean {
  const { sticky = [], earliest = [] } = tableOf(change).merge ?? {};
  for (const column of earliest) {
    const [known, sent] = [logged.data?.[column], change.data?.[column]].map((time) => millisecondsOf(time) ?? 0);
    if (known && sent && known !== sent) return known < sent;
  }
  for (const column of sticky) {
    const [known, sent] = [Boolean(logged.data?.[column]), Boolean(change.data?.[column])];
    if (logged.data && known !== sent) return known;
  }
  // What was changed in a deleted row is gone with it, unless all of it is later.
  const { changedAt = { [wholeRow]: change.updatedAt } } = change;
  if (!(wholeRow in changedAt)) return true;
  const time = timeOf(changedAt[wholeRow]);
  const sentAt = logged.sentAt[deviceId];
  if (logged.sentBy === deviceId) return time < timeOf(sentAt);
  if (hasOwnTime(change)) return time < timeOf(logged.updatedAt);
  // The clocks of two devices say nothing here: the last to arrive wins, unless it is an old version that comes again, or
  // one that was never changed.
  return time <= timeOf(sentAt);
}

/** This server may know less of a table than a newer app, but then each row counts as a whole. */
const tableOf = ({ table }: Change): TableDefinition =>
  (allTables as Record<string, TableDefinition>)[table] ?? { columns: {} };

/** Whether the row itself tells when it was changed. */
export const hasOwnTime = ({ data }: Pick<Change, 'data'>): boolean => data !== null && 'updated_at' in data;

const timeOf = (text: string | undefined): number => millisecondsOf(text) ?? 0;
