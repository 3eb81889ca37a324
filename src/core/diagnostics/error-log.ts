import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import * as v from 'valibot';
import type { AppDatabase } from '../database/database.ts';
import { AppError, errorText } from '../errors.ts';
import { listOf, readJson, wholeNumber } from '../json.ts';
import type { ReportedError } from '../server-api/support.ts';
import { readMeta, writeMeta } from '../settings.ts';
import { firstLetters } from '../texts.ts';
import { nowIso } from '../time.ts';
import { redactSensitiveText } from './redact.ts';

/** Where an error came up: while drawing a screen, uncaught while running, or in the printer or sync services. */
type ErrorSource = 'screen' | 'runtime' | 'printer' | 'sync' | 'app';

const errorRecord = v.object({
  /** One and the same error has one hash, whatever numbers its message names. */
  hash: v.string(),
  /** The last time it happened. */
  at: v.fallback(v.string(), nowIso),
  source: v.fallback(v.string(), 'app'),
  message: v.string(),
  stack: v.nullish(v.string(), null),
  count: v.nullish(wholeNumber, 1),
});

export type ErrorRecord = v.InferOutput<typeof errorRecord>;

/** An element without hash or message is left out; damage elsewhere spoils the list. */
const errorRecords = v.pipe(listOf(v.looseObject({ hash: v.string(), message: v.string() })), v.array(errorRecord));

const mostPending = 100;
const mostRecent = 10;

/** The device's own short memory of what went wrong, for diagnostics and the report to support. */
export class ErrorLog {
  private pending: Map<string, ErrorRecord>;
  /** What a report is carrying: it stays stored until the report has arrived, as the app may be closed before. */
  private inFlight: readonly ErrorRecord[] = [];
  private recent: ErrorRecord[];
  private pendingChanged = false;
  private recentChanged = false;

  constructor(private readonly database: AppDatabase) {
    this.pending = new Map(readRecords(database, 'pending_errors').map((record) => [record.hash, record]));
    this.recent = readRecords(database, 'recent_errors').slice(0, mostRecent);
    const unreadable = new Set<string>();
    database.onUnreadable = (place) => {
      // Screens read the same value again and again.
      if (unreadable.has(place)) return;
      unreadable.add(place);
      this.recordError(new Error(`unreadable JSON in ${place}`), null, 'app');
    };
  }

  /** Never fails: an error while noting an error would hide the first one. */
  recordError(error: unknown, stack: string | null, source: ErrorSource): void {
    try {
      const [line] = linesOf(errorText(error));
      if (line === undefined) return;
      const message = firstLetters(line, 500);
      const frames = linesOf(stack ?? '')
        .filter((line) => /^(#\d+\s|at\s)/.test(line))
        .slice(0, 12)
        .map((line) => line.replace(/\s{2,}/g, ' '));
      const signature = `${source}|${message.replace(/\d+/g, '#')}|${frames.slice(0, 3).join('|')}`;
      const hash = bytesToHex(sha256(utf8ToBytes(signature))).slice(0, 16);

      let record = this.pending.get(hash);
      if (record) {
        record.count += 1;
        record.at = nowIso();
      } else {
        const stored = this.stored();
        if (stored.size >= mostPending && !stored.has(hash)) return;
        record = {
          hash,
          at: nowIso(),
          source,
          message,
          stack: firstLetters(frames.join('\n'), 4000) || null,
          count: 1,
        };
        this.pending.set(hash, record);
      }
      this.recent = [{ ...record }, ...this.recent.filter((other) => other.hash !== hash)].slice(0, mostRecent);
      this.recentChanged = true;
      this.pendingChanged = true;
      this.persistErrorLog();
    } catch {
      // The first error matters, not this one.
    }
  }

  /** Notes an error that a screen has shown, when it is of a kind that support wants to know. */
  recordHandled(error: unknown, stack: string | null): void {
    const source = classifyHandledError(error);
    if (source) this.recordError(error, stack, source);
  }

  get pendingErrorCount(): number {
    return this.pending.size;
  }

  recentErrors(): ErrorRecord[] {
    return this.recent.map((record) => ({ ...record }));
  }

  /** Hands the records that have waited longest over to a report, the only one at that time. */
  takePendingErrors(most: number): readonly ErrorRecord[] {
    this.inFlight = [...this.pending.values()].slice(0, most);
    for (const { hash } of this.inFlight) this.pending.delete(hash);
    return this.inFlight;
  }

  /** The report has arrived. */
  forgetDelivered(): void {
    this.inFlight = [];
    this.pendingChanged = true;
    this.persistErrorLog();
  }

  /** The report could not be delivered: its records wait again. */
  mergeEventCounts(): void {
    this.pending = this.stored();
    this.inFlight = [];
  }

  /** Everything that no report has delivered yet. What happened again meanwhile is counted together. */
  private stored(): Map<string, ErrorRecord> {
    const records = new Map(this.pending);
    for (const sent of this.inFlight) {
      const again = records.get(sent.hash);
      records.set(sent.hash, again ? { ...again, count: again.count + sent.count } : sent);
    }
    return records;
  }

  /** Waits for a later call while a transaction is open: the log must not be rolled back with it. */
  persistErrorLog(): void {
    if ((!this.pendingChanged && !this.recentChanged) || this.database.transactionDepth > 0) return;
    try {
      if (this.pendingChanged) writeMeta(this.database, 'pending_errors', encode([...this.stored().values()]));
      if (this.recentChanged) writeMeta(this.database, 'recent_errors', encode(this.recent));
      this.pendingChanged = false;
      this.recentChanged = false;
    } catch {
      // Both lists stay marked as changed, so the next call tries again.
    }
  }
}

/** Printer and sync troubles are worth a report; a refusal that the user understands isn't. */
export function classifyHandledError(error: unknown): ErrorSource | null {
  if (!(error instanceof AppError) || error.code === 'PRINT_OFF' || error.code === 'SYNC_REQUIRED') return null;
  if (/^(PRINT_|PRINTER_|BT_)/.test(error.code)) return 'printer';
  return error.code.startsWith('SYNC_') ? 'sync' : null;
}

const linesOf = (text: string): string[] =>
  redactSensitiveText(text)
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '');

/** As it is stored, and sent to the maker. */
export const errorRecordToJson = ({ hash, at, source, message, stack, count }: ErrorRecord): ReportedError => ({
  hash,
  at,
  level: 'ERROR',
  source,
  message,
  stack,
  count,
});

const encode = (records: readonly ErrorRecord[]): string => JSON.stringify(records.map(errorRecordToJson));

const readRecords = (database: AppDatabase, key: string): ErrorRecord[] =>
  readJson(readMeta(database, key), errorRecords) ?? [];
