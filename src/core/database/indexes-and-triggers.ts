import { createTriggerSql } from '../schema/change-triggers.ts';
import { createIndexSql } from '../schema/contract.ts';
import { readMeta, writeMeta } from '../settings.ts';
import type { AppDatabase } from './database.ts';
import { stockTriggers } from './stock-triggers.ts';

/**
 * Names the build that has last brought the store to its schema, which is all that other starts ask for: to read its text
 * takes an old phone a third of a second. Whoever takes something of it out of a store deletes this note too.
 */
export const schemaNoteKey = 'device_schema';

export const isBroughtUpToDate = (database: AppDatabase): boolean =>
  database.contract.build !== undefined && readMeta(database, schemaNoteKey) === database.contract.build;

/**
 * Leaves the store with the indexes and triggers of this build and no others: those that devices share a schema for, and
 * those that this one adds for itself. Triggers hold nothing and are all made anew. An index stays while its text does, as
 * years of rows take long to sort.
 */
export function bringIndexesAndTriggers(database: AppDatabase, deviceSchema: string): void {
  const { tables, build = '' } = database.contract;
  const schema = [
    ...tables.flatMap((table) => [...createIndexSql(table), ...createTriggerSql(table)]),
    tables.some(({ name }) => name === 'stock_movements') ? stockTriggers : '',
    deviceSchema,
  ].join('\n');
  const present = database.selectAll<{ type: string; name: string; sql: string }>(
    "SELECT type, name, sql FROM sqlite_schema WHERE type IN ('index', 'trigger') AND sql IS NOT NULL",
  );
  for (const { type, name, sql } of present) {
    const stays = type === 'index' && schema.includes(`${sql.replace(' INDEX ', ' INDEX IF NOT EXISTS ')};`);
    if (!stays) database.execute(`DROP ${type} "${name}"`);
  }
  database.execute(schema);
  writeMeta(database, schemaNoteKey, build);
}
