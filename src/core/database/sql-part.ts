import type { SqlValue } from './database.ts';

/** A piece of SQL with the values of its placeholders. */
export interface SqlPart {
  sql: string;
  params: SqlValue[];
}

/** One condition out of several. What is null asks for nothing. */
export function allOf(...conditions: readonly (SqlPart | null)[]): SqlPart {
  const asked = conditions.filter((condition) => condition !== null);
  return { sql: asked.map(({ sql }) => sql).join(' AND '), params: asked.flatMap(({ params }) => params) };
}
