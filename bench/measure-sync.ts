/*
 * Measures how fast a store's rows are sent from one phone and received by another, and how long
 * other work has to wait meanwhile. Both phones talk to one mailbox in memory, which has to be
 * filled by the sender before the receiver starts. transport() runs a sync next to a loop of
 * timers and turns both into the figures of a Transport.
 */
import type { AppServices } from '../src/core/services.ts';
import { setSyncFlag, updateSyncSettings } from '../src/core/sync-settings.ts';
import type { SendRequest } from '../src/platform/http.ts';
import { enqueueAllTables, pendingOutboxCount } from '../src/sync/outbox.ts';
import { syncInBackground } from '../src/sync/sync-run.ts';
import { processorTime } from './measure.ts';
import { openEmptyPhone, openStoreWithPast } from './store-with-past.ts';

export interface Transport {
  rows: number;
  rowsPerSecond: number;
  /** How long a sale waits for its turn meanwhile, in milliseconds. */
  wait: { median: number; worst: number };
}

/** A whole store goes from one phone to another. The server takes no time, so that only the phones are measured. */
export async function measureSync(): Promise<{ up: Transport; down: Transport }> {
  const server = openMailbox();
  const { context } = openStoreWithPast({
    days: 400,
    products: 1000,
    customers: 2000,
    sales: 10_000,
    vehicles: 1000,
    orders: 2000,
  });
  const sender = connect(context.services, server, 'd1');
  // Puts the rows of the past in the outbox; transport() later insists that it is empty.
  enqueueAllTables(context.database);
  const up = await transport(sender);
  return { up, down: await transport(connect(openEmptyPhone(), server, 'd2')) };
}

function connect(services: AppServices, server: SendRequest, deviceId: string): AppServices {
  // Changed in place, so that code already holding serverAccess uses the mailbox too. It has to
  // happen before the first sync.
  Object.assign(services.serverAccess, { sendRequest: server });
  updateSyncSettings(services.database, { enabled: true, deviceId, deviceCode: deviceId.toUpperCase() });
  setSyncFlag(services.database, 'enabled', '1');
  return services;
}

/** Keeps what it is sent, and hands it out again in pages. */
function openMailbox(): SendRequest {
  const log: object[] = [];
  return async (address, { body }) => {
    if (address.includes('/push')) {
      const { changes } = JSON.parse(String(body));
      // All changes are marked as d1's, the one phone that has a store to send.
      for (const change of changes) log.push({ ...change, deviceId: 'd1' });
      return Response.json({ ownMark: log.length });
    }
    const { searchParams } = new URL(address);
    if (!searchParams.has('cursor')) return Response.json({ deviceId: 'd1' });
    const cursor = Number(searchParams.get('cursor'));
    const isSender = searchParams.has('ownMark');
    // With 1,200 changes a receiver gets 0 to 499, 500 to 999 and 1,000 to 1,199, and hasMore is
    // false with the last page. A phone that sends its ownMark gets no changes, and its cursor
    // jumps to the end.
    const end = isSender ? log.length : Math.min(cursor + 500, log.length);
    return Response.json({
      changes: isSender ? [] : log.slice(cursor, end),
      nextCursor: end,
      hasMore: end < log.length,
    });
  };
}

async function transport(services: AppServices): Promise<Transport> {
  const waits: number[] = [];
  let isDone = false;
  // Asks for a turn again and again, as a tap on the screen would; a long stretch of sync work
  // shows up as a long wait.
  const takeTurns = async () => {
    while (!isDone) {
      const asked = processorTime();
      await new Promise((resolve) => setTimeout(resolve));
      waits.push(processorTime() - asked);
    }
  };
  const turns = takeTurns();
  const start = processorTime();
  await syncInBackground(services);
  const seconds = (processorTime() - start) / 1000;
  // Ends the loop after its current turn. It began before the sync, so there is at least one wait
  // to sort.
  isDone = true;
  await turns;
  // Counted after the sync, so for the receiver these are the rows that are now in its tables.
  const { rows } = services.database.selectOne(`SELECT ${countSql(services)} AS rows`) as { rows: number };
  if (pendingOutboxCount(services.database) > 0) throw new Error('not everything was sent');
  // Without the comparison, sort() would order the numbers as text.
  waits.sort((a, b) => a - b);
  const [median, worst] = [waits[waits.length >> 1], waits.at(-1)] as [number, number];
  return { rows, rowsPerSecond: rows / seconds, wait: { median, worst } };
}

/**
 * Adds up the counts of all tables with a syncKey in a single expression.
 */
const countSql = ({ database }: AppServices): string =>
  database.contract.tables
    .filter(({ syncKey }) => syncKey)
    .map(({ name }) => `(SELECT count(*) FROM "${name}")`)
    .join(' + ');
