import * as v from 'valibot';
import type { AppDatabase } from '../core/database/database.ts';
import { openObject, orNull, readList } from '../core/json.ts';
import { readMeta, writeMeta } from '../core/settings.ts';

const itemShape = openObject({
  kind: v.picklist(['ticket', 'reply']),
  clientId: v.string(),
  at: v.string(),
  /** What the server gets, to the letter. */
  body: openObject({
    text: v.string(),
    category: v.fallback(v.string(), 'OTHER'),
    reporterUserId: orNull(v.string()),
  }),
  /** The photos that are still to be sent. */
  files: v.array(v.string()),
  /** The ticket's number: known from the start for a reply, and for a report once the server has it. */
  number: orNull(v.string()),
  /** The text has arrived, and only photos are missing. */
  sent: v.fallback(v.boolean(), false),
  /** The server's refusal: sending it again would bring the same. */
  error: orNull(v.object({ code: v.string(), message: v.string() })),
});

/** A report or a reply on its way to the server. */
export type QueueItem = v.InferOutput<typeof itemShape>;

export const loadSupportQueue = (database: AppDatabase): QueueItem[] =>
  readList(readMeta(database, 'support_queue'), itemShape);

const saveSupportQueue = (database: AppDatabase, items: readonly QueueItem[]): void =>
  writeMeta(database, 'support_queue', JSON.stringify(items));

export const findQueued = (database: AppDatabase, clientId: string): QueueItem | undefined =>
  loadSupportQueue(database).find((item) => item.clientId === clientId);

export const enqueue = (
  database: AppDatabase,
  item: Pick<QueueItem, 'kind' | 'clientId' | 'at' | 'files' | 'number'> & { body: object & { text: string } },
): void =>
  saveSupportQueue(database, [...loadSupportQueue(database), { sent: false, error: null, ...item } as QueueItem]);

export const updateQueuedReport = (database: AppDatabase, clientId: string, change: Partial<QueueItem>): void =>
  saveSupportQueue(
    database,
    loadSupportQueue(database).map((item) => (item.clientId === clientId ? { ...item, ...change } : item)),
  );

export const removeQueued = (database: AppDatabase, clientId: string): void =>
  saveSupportQueue(
    database,
    loadSupportQueue(database).filter((item) => item.clientId !== clientId),
  );
