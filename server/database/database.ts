/** Values travel as `$1`; whole numbers come back as numbers, JSON as what it says. */
export interface Queries {
  query<Row>(sql: string, values?: readonly unknown[]): Promise<Row[]>;
}

/** The server's Postgres, whichever it is. */
export interface Database extends Queries {
  transaction<Result>(work: (queries: Queries) => Promise<Result>): Promise<Result>;
}
