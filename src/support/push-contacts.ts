import * as v from 'valibot';
import { tellServer } from '../core/api-client.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { AppError, hasCode } from '../core/errors.ts';
import { orNull, readJsonObject, wholeNumber } from '../core/json.ts';
import type { Row } from '../core/schema/contract.ts';
import type { Contact, ContactsRequest } from '../core/server-api/support.ts';
import type { AppServices } from '../core/services.ts';
import { hasBusinessProfile, readMeta, writeMeta } from '../core/settings.ts';
import { loadSyncSettings } from '../core/sync-settings.ts';
import { nowIso } from '../core/time.ts';
import { customerContact, positionsOfRoles, staffContact } from './contacts.ts';

const mostRows = 200;
const mostRequests = 20;
/** So often a page is refused without a word about which contact is to blame; then it is passed over. */
const mostFailures = 3;

const cursorShape = orNull(v.object({ at: v.string(), id: v.string() }));
type Cursor = v.InferOutput<typeof cursorShape>;

const stateShape = v.object({
  /** The last row of each table that was sent. */
  customers: cursorShape,
  staff: cursorShape,
  /** What the server had lost by then is sent again. */
  lostThereAt: orNull(v.string()),
  lastRunAt: orNull(v.string()),
  lastOkAt: orNull(v.string()),
  lastError: orNull(v.string()),
  /** How often the present page was refused as a whole. */
  failures: v.fallback(wholeNumber, 0),
  /** How many contacts were passed over, ever. */
  skipped: v.fallback(wholeNumber, 0),
});
type PushState = v.InferOutput<typeof stateShape>;

export const loadContactsPushState = (database: AppDatabase): PushState =>
  readJsonObject(readMeta(database, 'contacts_push'), stateShape) as PushState;

const savePushState = (database: AppDatabase, state: PushState): void =>
  writeMeta(database, 'contacts_push', JSON.stringify(state));

const pushing = new WeakSet<AppServices>();

/**
 * Tells the server of staff and customers that are new or have changed; what is left goes with the next run. Whoever doesn't
 * share the store has agreed to none of it, though the phone may have a token for the map.
 */
export async function pushContacts(services: AppServices): Promise<void> {
  const { database, serverAccess } = services;
  if (!serverAccess.cloudSyncActive() || !hasBusinessProfile(database) || pushing.has(services)) return;
  pushing.add(services);
  try {
    const state = loadContactsPushState(database);
    const { lostThereAt } = loadSyncSettings(database);
    if (state.lostThereAt !== lostThereAt) Object.assign(state, { lostThereAt, customers: null, staff: null });
    const lastError = await new ContactsRun(services, state).finish();
    const now = nowIso();
    savePushState(database, {
      ...state,
      lastRunAt: now,
      lastError,
      lastOkAt: lastError === null ? now : state.lastOkAt,
    });
  } finally {
    pushing.delete(services);
  }
}

/** Why a run ends before all is sent: a code of the server, or null when it has only done enough. */
interface RunEnd {
  error: string | null;
}

class ContactsRun {
  private requests = 0;
  /** In the present page. */
  private skipped = 0;

  constructor(
    private readonly services: AppServices,
    private readonly state: PushState,
  ) {}

  /** Gives the code of what went wrong. */
  async finish(): Promise<string | null> {
    const { database } = this.services;
    const positions = positionsOfRoles(database.selectAll<Row<'roles'>>('SELECT * FROM roles'));
    while (this.requests < mostRequests) {
      const staff = changedRows<Row<'users'>>(database, 'users', this.state.staff, mostRows);
      const left = mostRows - staff.length;
      const customers = changedRows<Row<'customers'>>(database, 'customers', this.state.customers, left);
      const rowCount = staff.length + customers.length;
      if (rowCount === 0) return null;

      const contacts = [...staff.map((row) => staffContact(row, positions)), ...customers.map(customerContact)];
      const batch = contacts.filter((contact) => contact !== null);
      this.skipped = rowCount - batch.length;
      const end = await this.send(batch);
      if (end) return end.error;
      this.state.staff = cursorAfter(staff) ?? this.state.staff;
      this.state.customers = cursorAfter(customers) ?? this.state.customers;
      this.state.failures = 0;
      this.state.skipped += this.skipped;
      savePushState(database, this.state);
    }
    return null;
  }

  /** Sends a page without those that the server refuses by name. Gives why the run ends here, if it does. */
  private async send(batch: Contact[]): Promise<RunEnd | null> {
    let contacts = batch;
    while (contacts.length > 0) {
      if (this.requests >= mostRequests) return { error: null };
      this.requests += 1;
      try {
        const json: ContactsRequest = { contacts };
        const request = { method: 'POST', path: '/api/v1/devices/contacts', json, timeoutSeconds: 30 } as const;
        await tellServer(this.services.serverAccess, request);
        return null;
      } catch (error) {
        if (!(error instanceof AppError)) throw error;
        const { code } = error;
        if (!hasCode(error, 'VALIDATION_ERROR', 'BAD_REQUEST', 'HTTP_400')) return { error: code };
        const index = Number(/contacts\[(\d+)\]/.exec(error.message)?.[1] ?? Number.NaN);
        if (index < contacts.length) {
          this.skipped += 1;
          contacts = contacts.filter((_, place) => place !== index);
          continue;
        }
        this.state.failures += 1;
        if (this.state.failures < mostFailures) return { error: code };
        this.skipped += contacts.length;
        return null;
      }
    }
    return null;
  }
}

/** The rows after the cursor, in the order in which they were changed. */
const changedRows = <Changed extends object>(
  database: AppDatabase,
  table: 'users' | 'customers',
  after: Cursor,
  limit: number,
): Changed[] =>
  database.selectAll<Changed>(
    `SELECT * FROM ${table} WHERE (updated_at, id) > (?, ?) ORDER BY updated_at, id LIMIT ?`,
    [after?.at ?? '', after?.id ?? '', limit],
  );

function cursorAfter(rows: readonly { updated_at: string; id: string }[]): Cursor {
  const last = rows.at(-1);
  return last ? { at: last.updated_at, id: last.id } : null;
}
