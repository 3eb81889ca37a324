import * as v from 'valibot';
import { insertHiddenVariant } from '../catalog/hidden-variant.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { orNull } from '../core/json.ts';
import { readSetting, writeSetting } from '../core/settings.ts';
import { type FeeKind, feeLabels } from './fee-kinds.ts';

const settingKey = 'pos.feeVariants';
const idByKind = v.record(v.string(), orNull(v.string()));

/** The hidden variant as which a fee is sold; made when a kind of fee is charged for the first time. */
export function feeVariantId(database: AppDatabase, kind: FeeKind): string {
  const known = readSetting(database, settingKey, idByKind);
  const id = known[kind];
  if (id && database.selectOne('SELECT id FROM item_variants WHERE id = ? AND deleted_at IS NULL', [id])) return id;
  return runInTransaction(database, () => {
    const made = insertHiddenVariant(database, { name: feeLabels[kind], sku: `SYS-FEE-${kind}`, taxable: false });
    writeSetting(database, settingKey, { ...known, [kind]: made });
    return made;
  });
}
