import { readMeta, writeMeta } from '../settings.ts';
import type { AppDatabase } from './database.ts';

/** Whoever drops its triggers deletes this note too, and the next start makes them again. */
export const deviceSchemaKey = 'device_schema';

/**
 * Makes what this device adds to the shared schema for its own speed. The text is kept beside it: at most starts it is the
 * same, and to read it all again would take an old phone a third of a second. Triggers of an earlier text go first.
 */
export function bringDeviceSchema(database: AppDatabase, schema: string): void {
  const earlier = readMeta(database, deviceSchemaKey) ?? '';
  if (earlier === schema) return;
  for (const [, name] of `${earlier} ${schema}`.matchAll(/CREATE TRIGGER IF NOT EXISTS (\w+)/g)) {
    database.execute(`DROP TRIGGER IF EXISTS ${name}`);
  }
  database.execute(schema);
  writeMeta(database, deviceSchemaKey, schema);
}
