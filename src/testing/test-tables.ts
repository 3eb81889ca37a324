import { allTables, createTableSql, type TableName } from '../core/schema/contract.ts';
import type { TestStore } from './test-store.ts';

/** Adds tables that only other builds create. */
export function addTables({ database }: TestStore, ...names: TableName[]): void {
  for (const name of names) database.execute(createTableSql({ name, ...allTables[name] }));
}
