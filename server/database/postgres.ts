import postgres, { type ISql } from 'postgres';
import type { Database, Queries } from './database.ts';

const bigint = 20;

export function connectPostgres(url: string): Database {
  const connections = postgres(url, {
    types: { wholeNumber: { to: bigint, from: [bigint], serialize: String, parse: Number } },
    // "Table exists already" is no news.
    onnotice: () => undefined,
  });
  return {
    ...queriesOf(connections),
    transaction: async <Result>(work: (queries: Queries) => Promise<Result>) =>
      (await connections.begin((connection) => work(queriesOf(connection)))) as Result,
  };
}

const queriesOf = (connection: ISql): Queries => ({
  query: async <Row>(sql: string, values?: readonly unknown[]) => [
    ...(await connection.unsafe<Row[]>(sql, values as never)),
  ],
});
