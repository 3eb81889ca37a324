import * as v from 'valibot';
import type { AppDatabase } from '../../core/database/database.ts';
import { listOf } from '../../core/json.ts';
import { readSetting } from '../../core/settings.ts';
import { firstLetters } from '../../core/texts.ts';

const stages = ['WASH', 'DRY', 'IRON', 'PACK', 'RACK'] as const;

/** Whatever is done with it, in the end it lies on the rack. */
const flow = v.pipe(
  listOf(v.picklist(stages)),
  v.transform((chosen) => stages.filter((stage) => stage === 'RACK' || chosen.includes(stage))),
);

/** The same scent isn't offered twice, however somebody writes it. */
const fragrances = v.pipe(
  listOf(v.string()),
  v.transform((typed) => {
    const kept = new Map<string, string>();
    for (const text of typed) {
      const name = firstLetters(text.trim(), 40);
      if (name !== '' && !kept.has(name.toLowerCase())) kept.set(name.toLowerCase(), name);
    }
    return [...kept.values()].slice(0, 40);
  }),
);

const catalogShape = v.object({
  fragrances: v.fallback(fragrances, []),
  /** The stages through which each kind of laundry goes. */
  flows: v.fallback(v.record(v.pipe(v.string(), v.nonEmpty()), v.fallback(flow, ['RACK'])), {}),
  /** Services take what they use up, such as soap, from the stock. */
  materialUsage: v.fallback(v.boolean(), false),
});

export const laundryCatalogSettings = (database: AppDatabase) => readSetting(database, 'laundry.catalog', catalogShape);
