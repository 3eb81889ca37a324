import { justAfterSql } from '../core/schema/change-triggers.ts';
import type { ContractTable, SchemaContract } from '../core/schema/contract.ts';

/**
 * Devices that changed the same thing let the later change win, and their clocks are minutes apart. So a change made here
 * is always later than the version that it was made to, if only by a millisecond. Not "now": whoever merely signs in
 * must not beat the owner who has just switched that user off.
 */
export const laterTimesSchema = ({ tables }: SchemaContract): string =>
  tables
    .filter(({ syncKey, columns }) => syncKey && 'updated_at' in columns)
    .map(laterTimeTrigger)
    .join('\n');

function laterTimeTrigger({ name, syncKey = [] }: ContractTable): string {
  const sameRow = syncKey.map((column) => `"${column}" = NEW."${column}"`).join(' AND ');
  return `
    CREATE TRIGGER IF NOT EXISTS later_time_${name} AFTER UPDATE ON "${name}"
    WHEN NEW.updated_at <= OLD.updated_at AND unixepoch(OLD.updated_at) IS NOT NULL
      AND NOT EXISTS (SELECT 1 FROM sync_flags WHERE key = 'applying' AND value = '1')
    BEGIN
      UPDATE "${name}" SET updated_at = ${justAfterSql('OLD.updated_at')}
      WHERE ${sameRow};
    END;`;
}
