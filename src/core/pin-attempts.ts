import * as v from 'valibot';
import { writeAuditLog } from './audit.ts';
import type { AppDatabase } from './database/database.ts';
import { afterTransaction } from './database/transaction.ts';
import { AppError } from './errors.ts';
import { readJson } from './json.ts';
import { readMeta, writeMeta } from './settings.ts';

/** By username. */
const wrongPinsShape = v.record(
  v.string(),
  v.object({
    /** In a row. */
    failures: v.number(),
    /** Epoch milliseconds; 0 while nothing is locked. */
    lockedUntilMs: v.number(),
  }),
);

type WrongPins = v.InferOutput<typeof wrongPinsShape>;

const metaKey = 'wrong_pins';
const failuresBeforeHelp = 3;
const failuresBeforeLock = 5;
const lockMs = 30_000;
const mostNames = 100;

/**
 * Every question for a PIN counts wrong answers by username, and all count together: whoever guesses gets no second
 * set of tries elsewhere, nor by starting the app anew. Names that nobody has count too, so that the lock gives none away.
 */
export function requireUnlocked(database: AppDatabase, username: string): void {
  const remainingMs = (readWrongPins(database)[username]?.lockedUntilMs ?? 0) - Date.now();
  // A lock never lasts longer, whatever happens to the device's clock.
  if (remainingMs > 0 && remainingMs <= lockMs) {
    throw new AppError('LOGIN_LOCKED', 'Terlalu banyak percobaan. Coba lagi dalam 30 detik.');
  }
}

/** Whoever mistypes a PIN gets it right the next time or the one after: this one doesn't know it any more. */
export const seemsForgotten = (database: AppDatabase, username: string): boolean =>
  (readWrongPins(database)[username]?.failures ?? 0) >= failuresBeforeHelp;

/** Notes how a question for a PIN went. Wrong answers are remembered also when they undo the work they were meant for. */
export function notePinAnswer(database: AppDatabase, username: string, isRight: boolean): void {
  const { [username]: before, ...others } = readWrongPins(database);
  if (isRight) {
    if (before) afterTransaction(database, () => writeWrongPins(database, others));
    return;
  }
  const failures = (before?.failures ?? 0) + 1;
  const isLocked = failures >= failuresBeforeLock;
  const wrongPins = { ...others, [username]: { failures, lockedUntilMs: isLocked ? Date.now() + lockMs : 0 } };
  afterTransaction(database, () => {
    writeWrongPins(database, wrongPins);
    if (isLocked) writeAuditLog(database, null, 'PIN_LOCKED', 'auth', { note: `${username}: PIN salah ${failures}×` });
  });
}

const readWrongPins = (database: AppDatabase): WrongPins => readJson(readMeta(database, metaKey), wrongPinsShape) ?? {};

function writeWrongPins(database: AppDatabase, wrongPins: WrongPins): void {
  writeMeta(database, metaKey, JSON.stringify(Object.fromEntries(Object.entries(wrongPins).slice(-mostNames))));
}
