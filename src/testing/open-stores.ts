interface Closable {
  close: () => void;
}

const open = new Set<Closable>();

/** Keeps a database until the tests of its file are through. */
export function closeAfterwards<Database extends Closable>(database: Database): Database {
  open.add(database);
  return database;
}

/** All files of tests in a process share SQLite's memory, which doesn't hold the stores of all of them. */
export function closeStores(): void {
  for (const database of open) database.close();
  open.clear();
}
