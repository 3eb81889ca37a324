import type { RestsOn } from './database/database.ts';
import { explainStorageError } from './database/storage-errors.ts';
import { AppError, errorText } from './errors.ts';
import type { Progress } from './long-work.ts';

/** What the screen thread and the data worker say to each other. */
export interface StoreWorker {
  /** Resolves when the store is open and operations may run. */
  open(listener: StoreListener): Promise<Answer>;
  /** With a number the work tells how far it has come, and can be cancelled. */
  run(operation: string, args: readonly unknown[], work?: number): Promise<Answer>;
  /** Answers with a `Reading`. */
  read(operation: string, args: readonly unknown[]): Promise<Answer>;
  cancel(work: number): void;
  /** While the store can't be opened because it is damaged or gone: the newest backup that can be restored, or null. */
  findLastBackup(): Promise<Answer>;
  /** Puts a backup in its place, by its name or as a file, and starts the app again. */
  rescue(backup: string | Blob): Promise<Answer>;
  /** Goes on without it: the app starts again as on a new device. */
  giveUpStore(): Promise<Answer>;
  /** Some jobs wait for the app to be looked at. */
  setInView(isInView: boolean): void;
}

export type StoreEvent =
  /** Without the names of tables, anything may be another than before. */
  | { type: 'changed'; tables?: RestsOn }
  /** Another window has the store open; it is opened here as soon as that one closes. */
  | { type: 'elsewhere' }
  /** The worker has ended its work for good: the app begins anew. */
  | { type: 'startAgain' }
  | { type: 'progress'; work: number; progress: Progress };

/** What a screen shows, until something changes on which it rests. */
export interface Reading<Result = unknown> {
  answer: Result;
  restsOn: RestsOn;
}

export type StoreListener = (event: StoreEvent) => void;

/** Errors lose their class on the way between threads, so they travel as data. */
export type Answer = { value: unknown } | { error: CarriedError };

export interface CarriedError {
  /** Only a refusal meant for the user has a code. */
  code?: string;
  message: string;
  details?: string;
  field?: string;
  stack?: string;
}

export function carryError(cause: unknown): CarriedError {
  const error = explainStorageError(cause);
  const stack = error instanceof Error ? error.stack : undefined;
  if (!(error instanceof AppError)) return { message: errorText(error), stack };
  return { code: error.code, message: error.message, details: error.details, field: error.field, stack };
}

export function restoreError({ code, message, details, field, stack }: CarriedError): Error {
  const error = code === undefined ? new Error(message) : new AppError(code, message, details, field);
  if (stack !== undefined) error.stack = stack;
  return error;
}

export async function answer(work: () => unknown): Promise<Answer> {
  try {
    return { value: await work() };
  } catch (error) {
    return { error: carryError(error) };
  }
}

export function resultOf(answer: Answer): unknown {
  if ('error' in answer) throw restoreError(answer.error);
  return answer.value;
}
