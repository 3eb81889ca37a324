import type { ContractTable } from './contract.ts';
import { changedPartsSql } from './row-parts.ts';

/** The text that names a row in the outbox and on the way: a key of several columns is joined with "|". */
export const rowIdSql = ({ syncKey = [] }: ContractTable, row: 'OLD' | 'NEW' | 'row'): string =>
  syncKey.map((column) => `${row}."${column}"`).join(" || '|' || ");

/** What a change is about. The time alone is moved on by the device itself, after a change that was noted. */
export const toldColumnsSql = ({ columns }: ContractTable): string =>
  Object.keys(columns)
    .filter((column) => column !== 'updated_at')
    .map((column) => `"${column}"`)
    .join(', ');

/** A millisecond after some time; an empty text for what is none. */
export const justAfterSql = (time: string): string =>
  `COALESCE(strftime('%Y-%m-%dT%H:%M:%fZ', ${time}, '+0.001 seconds'), '')`;

/**
 * The triggers that note every change of a synced table for the server: of which row, when, and which parts of it. They
 * rest while sync is off, and while pulled rows are being written, so that nothing goes back to where it came from.
 */
export function createTriggerSql(table: ContractTable): string[] {
  const { name, syncKey, syncFilter, merge } = table;
  if (!syncKey) return [];
  const flag = (flagKey: string) => `COALESCE((SELECT value FROM sync_flags WHERE key = '${flagKey}'), '0')`;
  const listening = `${flag('applying')} <> '1' AND ${flag('enabled')} = '1'`;
  const shared = (row: 'OLD' | 'NEW') =>
    syncFilter
      ? ` AND ${row}."${syncFilter.column}" IN (${syncFilter.values.map((value) => `'${value}'`).join(', ')})`
      : '';
  const note = (row: 'OLD' | 'NEW', op: 'UPSERT' | 'DELETE', at: string, condition = '', parts = 'NULL, NULL') =>
    `INSERT INTO sync_outbox (table_name, row_id, op, at, parts, former_at) SELECT '${name}', ${rowIdSql(table, row)}, '${op}', ${at}, ${parts} WHERE 1${shared(row)}${condition};`;
  const keyChanged = syncKey.map((column) => `OLD."${column}" IS NOT NEW."${column}"`).join(' OR ');
  const changedParts = merge?.parts && `iif(${keyChanged}, NULL, ${changedPartsSql(table)}), OLD.updated_at`;
  const { insertedAt, updatedAt, deletedAt } = changeTimesSql(table);
  const trigger = (suffix: string, event: string, body: string) =>
    `CREATE TRIGGER "sync_${name}_${suffix}" AFTER ${event} ON "${name}" WHEN ${listening} BEGIN ${body} END;`;
  return [
    trigger('ai', 'INSERT', note('NEW', 'UPSERT', insertedAt)),
    trigger(
      'au',
      `UPDATE OF ${toldColumnsSql(table)}`,
      `${note('OLD', 'DELETE', deletedAt, ` AND (${keyChanged})`)} ${note('NEW', 'UPSERT', updatedAt, '', changedParts)}`,
    ),
    trigger('ad', 'DELETE', note('OLD', 'DELETE', deletedAt)),
  ];
}

/**
 * SQL for the time of a change. It is later than the version that it was made to, whatever the clock says. A deletion,
 * and a row that doesn't tell its time, is also later than all that this device has sent.
 */
export function changeTimesSql({ columns }: ContractTable): {
  insertedAt: string;
  updatedAt: string;
  deletedAt: string;
} {
  const now = "strftime('%Y-%m-%dT%H:%M:%fZ', 'now')";
  const afterAllSent = `max(${now}, ${justAfterSql("(SELECT value FROM sync_flags WHERE key = 'sent_at')")})`;
  if (!('updated_at' in columns)) return { insertedAt: afterAllSent, updatedAt: afterAllSent, deletedAt: afterAllSent };
  const ownTime = `COALESCE(strftime('%Y-%m-%dT%H:%M:%fZ', NEW.updated_at), ${now})`;
  return {
    insertedAt: ownTime,
    updatedAt: `max(${ownTime}, ${justAfterSql('OLD.updated_at')})`,
    deletedAt: `max(${afterAllSent}, ${justAfterSql('OLD.updated_at')})`,
  };
}
