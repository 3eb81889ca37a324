import * as v from 'valibot';
import { listOf, orUndefined } from '../core/json.ts';
import { firstLetters } from '../core/texts.ts';

/** Cut to so many characters; what is empty or of another form then is left out. */
const text = (most: number, form = /^/) =>
  v.pipe(
    v.string(),
    v.transform((value) => firstLetters(value.trim(), most)),
    v.nonEmpty(),
    v.regex(form),
  );
const count = orUndefined(v.pipe(v.number(), v.safeInteger(), v.minValue(0)));
const isFilled = (value: object) => Object.values(value).some((part) => part !== undefined);

const syncShape = v.object({
  enabled: orUndefined(v.boolean()),
  lastSyncAt: orUndefined(text(40)),
  outboxCount: count,
  lastError: orUndefined(text(300)),
});

const errorShape = v.object({
  hash: text(64, /^[A-Za-z0-9_-]+$/),
  source: orUndefined(text(20, /^[A-Za-z0-9_-]+$/)),
  message: orUndefined(text(500)),
  count,
  at: orUndefined(text(40)),
});

/** All that a problem report may say of the device. What isn't named here never leaves it. */
export const diagnosticsShape = v.object({
  app: orUndefined(text(60, /^[A-Za-z0-9._-]+$/)),
  appVersion: orUndefined(text(40, /^[A-Za-z0-9.+_-]+$/)),
  platform: orUndefined(text(20, /^[a-z0-9]+$/)),
  osRelease: orUndefined(text(80)),
  model: orUndefined(text(80)),
  locale: orUndefined(text(20, /^[A-Za-z_-]+$/)),
  dbSizeBytes: count,
  lastBackupAt: orUndefined(text(40)),
  lastScreen: orUndefined(text(60, /^[A-Za-z0-9_./-]+$/)),
  sync: orUndefined(v.pipe(syncShape, v.check(isFilled))),
  errors: orUndefined(
    v.pipe(
      listOf(errorShape),
      v.nonEmpty(),
      v.transform((errors) => errors.slice(0, 10)),
    ),
  ),
});

export type Diagnostics = v.InferOutput<typeof diagnosticsShape>;
