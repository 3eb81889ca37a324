import { createHash } from 'node:crypto';
import type { Database, Queries } from './database.ts';

/**
 * All that the server keeps. Every key begins with the store, so that a cluster can spread the tables by it; a join code
 * and a shop's page alone are asked for before the store is known. Times are ISO texts, as on the devices.
 *
 * A database gets each statement once. Those from before that was noted have had some of them, so each must be one that may
 * run again; what is added later comes last.
 */
const statements = [
  `CREATE TABLE IF NOT EXISTS stores (
    id text PRIMARY KEY,
    newest bigint NOT NULL DEFAULT 0,
    created_at text NOT NULL
  )`,
  // What it keeps here; what it had before that was counted is left out.
  'ALTER TABLE stores ADD COLUMN IF NOT EXISTS bytes bigint NOT NULL DEFAULT 0',
  // From which network, as a hash: one stranger may open many.
  'ALTER TABLE stores ADD COLUMN IF NOT EXISTS opened_by text',
  `CREATE TABLE IF NOT EXISTS devices (
    store_id text, id text,
    code text, name text, role text, location_id text, app_version text,
    own_mark bigint NOT NULL DEFAULT 0,
    last_push_at text, last_pull_at text,
    push_token text, takes_payments boolean NOT NULL DEFAULT false,
    PRIMARY KEY (store_id, id)
  )`,
  'ALTER TABLE devices ADD COLUMN IF NOT EXISTS removed boolean NOT NULL DEFAULT false',
  // False from when its owner turns sync off until it registers again.
  'ALTER TABLE devices ADD COLUMN IF NOT EXISTS syncs boolean NOT NULL DEFAULT true',
  `CREATE TABLE IF NOT EXISTS tokens (
    store_id text, hash text,
    device_id text NOT NULL, good_until text NOT NULL, used boolean NOT NULL DEFAULT false,
    PRIMARY KEY (store_id, hash)
  )`,
  `CREATE TABLE IF NOT EXISTS join_codes (
    hash text PRIMARY KEY,
    store_id text NOT NULL, good_until text
  )`,
  `CREATE TABLE IF NOT EXISTS changes (
    store_id text, table_name text, row_id text,
    seq bigint NOT NULL, op text NOT NULL, updated_at text NOT NULL, data json,
    device_id text, sent_by text NOT NULL, sent_at json NOT NULL,
    PRIMARY KEY (store_id, table_name, row_id)
  )`,
  // When the parts of the row were changed; rows from before that was kept were changed as a whole.
  'ALTER TABLE changes ADD COLUMN IF NOT EXISTS changed_at json',
  'ALTER TABLE changes ADD COLUMN IF NOT EXISTS bytes integer',
  'CREATE INDEX IF NOT EXISTS changes_in_order ON changes (store_id, seq)',
  // Customers ask for the page of their order.
  `CREATE INDEX IF NOT EXISTS changes_by_newest_track_code ON changes ((data->>'track_code'), seq)
    WHERE table_name = 'service_orders'`,
  'DROP INDEX IF EXISTS changes_by_track_code',
  `CREATE INDEX IF NOT EXISTS changes_of_order ON changes (store_id, (data->>'order_id'))
    WHERE table_name IN ('service_order_lines', 'service_order_approvals', 'service_order_photos')`,
  `CREATE TABLE IF NOT EXISTS answer_tries (
    store_id text, order_id text,
    tries integer NOT NULL, since text NOT NULL,
    PRIMARY KEY (store_id, order_id)
  )`,
  `CREATE TABLE IF NOT EXISTS claims (
    store_id text, key text,
    device_id text NOT NULL, holder_name text, good_until text,
    PRIMARY KEY (store_id, key)
  )`,
  `CREATE TABLE IF NOT EXISTS photos (
    store_id text, kind text, id text,
    type text NOT NULL, photo bytea NOT NULL, bytes integer NOT NULL, uploaded_at text NOT NULL,
    PRIMARY KEY (store_id, kind, id)
  )`,
  `CREATE TABLE IF NOT EXISTS whatsapp_settings (
    store_id text PRIMARY KEY,
    enabled boolean NOT NULL, mode text NOT NULL, phone_number_id text NOT NULL,
    template_name text NOT NULL, template_lang text NOT NULL,
    sealed_token text, token_hint text NOT NULL
  )`,
  `CREATE TABLE IF NOT EXISTS sent_messages (
    store_id text, id text,
    sent_at text NOT NULL,
    PRIMARY KEY (store_id, id)
  )`,
  `CREATE TABLE IF NOT EXISTS device_reports (
    store_id text, device_id text,
    reported_at text NOT NULL, report json NOT NULL,
    PRIMARY KEY (store_id, device_id)
  )`,
  `CREATE TABLE IF NOT EXISTS device_errors (
    store_id text, device_id text, hash text,
    last_at text NOT NULL, count bigint NOT NULL, error json NOT NULL,
    PRIMARY KEY (store_id, device_id, hash)
  )`,
  `CREATE TABLE IF NOT EXISTS contacts (
    store_id text, kind text, id text,
    updated_at text NOT NULL, contact json NOT NULL,
    PRIMARY KEY (store_id, kind, id)
  )`,
  // Of shops that have never shared anything but their place on the map.
  'DELETE FROM contacts WHERE store_id IN (SELECT id FROM stores WHERE newest = 0)',
  // Of whoever asks for help, with a store or without one: here the installation takes its place.
  `CREATE TABLE IF NOT EXISTS support_tickets (
    install text, number text,
    client_id text NOT NULL, store_id text, status text NOT NULL, category text NOT NULL,
    reporter_user_id text, reporter_name text, whatsapp text, diag json,
    created_at text NOT NULL, updated_at text NOT NULL, last_reply_at text, closed_at text,
    PRIMARY KEY (install, number), UNIQUE (install, client_id)
  )`,
  // The one that has reported, where the server knows it.
  'ALTER TABLE support_tickets ADD COLUMN IF NOT EXISTS device_id text',
  `CREATE TABLE IF NOT EXISTS support_messages (
    install text, number text, id text,
    from_team boolean NOT NULL, text text NOT NULL, at text NOT NULL,
    PRIMARY KEY (install, number, id)
  )`,
  `CREATE TABLE IF NOT EXISTS support_photos (
    install text, number text, id text,
    message_id text NOT NULL, photo bytea,
    PRIMARY KEY (install, number, id)
  )`,
  'ALTER TABLE support_photos ADD COLUMN IF NOT EXISTS removed boolean NOT NULL DEFAULT false',
  `CREATE TABLE IF NOT EXISTS public_outlets (
    key text PRIMARY KEY,
    store_id text NOT NULL, page json NOT NULL
  )`,
  'CREATE INDEX IF NOT EXISTS public_outlets_of_store ON public_outlets (store_id)',
  // When the shop last said that it is still there; of older pages, the day on which this was added.
  `ALTER TABLE public_outlets ADD COLUMN IF NOT EXISTS heard_at text NOT NULL
    DEFAULT to_char(now() AT TIME ZONE 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS.MS"Z"')`,
  // Up to where the log reached when the device last heard of it.
  'ALTER TABLE devices ADD COLUMN IF NOT EXISTS heard_up_to bigint NOT NULL DEFAULT 0',
  'CREATE INDEX IF NOT EXISTS join_codes_of_store ON join_codes (store_id)',
  'ALTER TABLE join_codes ADD COLUMN IF NOT EXISTS by_operator boolean NOT NULL DEFAULT false',
  // False while nobody knows whether WhatsApp has taken it.
  'ALTER TABLE sent_messages ADD COLUMN IF NOT EXISTS confirmed boolean NOT NULL DEFAULT true',
  // Each report removes the errors of all stores that are too old.
  'CREATE INDEX IF NOT EXISTS device_errors_in_order ON device_errors (last_at)',
  // Postgres would expect no rows of a shop that came since it last counted, and read all of them to find each. With the type,
  // which stays, it forgets what it has counted.
  'ALTER TABLE changes ALTER store_id SET STATISTICS 0, ALTER store_id TYPE text',
];

/** Runs what this database hasn't had yet, each by itself: who holds one table and waits for the next meets who does the opposite. */
export async function createTables(database: Database): Promise<void> {
  await alter(database, ({ query }) => query('CREATE TABLE IF NOT EXISTS had_statements (hash text PRIMARY KEY)'));
  const had = await database.query<{ hash: string }>('SELECT hash FROM had_statements');
  const known = new Set(had.map(({ hash }) => hash));
  for (const statement of statements) {
    const hash = createHash('sha256').update(statement).digest('hex');
    if (known.has(hash)) continue;
    await alter(database, async ({ query }) => {
      // Another server may have started meanwhile.
      const note = 'INSERT INTO had_statements VALUES ($1) ON CONFLICT DO NOTHING RETURNING hash';
      if ((await query(note, [hash])).length > 0) await query(statement);
    });
  }
}

/**
 * Who waits for a table lets nobody past, and a backup may be at it for an hour. So it gives way after a second, and shops go
 * on until it tries again.
 */
async function alter(database: Database, work: (queries: Queries) => Promise<unknown>): Promise<void> {
  for (;;) {
    try {
      return await database.transaction(async (queries) => {
        await queries.query("SET LOCAL lock_timeout = '1s'");
        // Servers that start side by side do it one after the other.
        await queries.query('SELECT pg_advisory_xact_lock(20260101)');
        await work(queries);
      });
    } catch (error) {
      if (!isInUse(error)) throw error;
      console.warn('The database is in use, such as by a backup. The server starts when its tables are free.');
      await new Promise((resolve) => setTimeout(resolve, 5000));
    }
  }
}

/** No lock within the time, or a deadlock. */
const isInUse = (error: unknown): boolean => ['55P03', '40P01'].includes(String((error as { code?: string }).code));
