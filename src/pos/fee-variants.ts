import * as v from 'valibot';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { uuidV7 } from '../core/ids.ts';
import { orNull } from '../core/json.ts';
import { readSetting, writeSetting } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';
import { type FeeKind, feeLabels } from './fee-kinds.ts';

const settingKey = 'pos.feeVariants';
const idByKind = v.record(v.string(), orNull(v.string()));

/** The hidden variant as which a fee is sold; made when a kind of fee is charged for the first time. */
export function feeVariantId(database: AppDatabase, kind: FeeKind): string {
  const known = readSetting(database, settingKey, idByKind);
  const id = known[kind];
  if (id && database.selectOne('SELECT id FROM item_variants WHERE id = ? AND deleted_at IS NULL', [id])) return id;
  return runInTransaction(database, () => {
    const now = nowIso();
    const made = insertFeeVariant(database, kind, now);
    writeSetting(database, settingKey, { ...known, [kind]: made }, now);
    return made;
  });
}

function insertFeeVariant(database: AppDatabase, kind: FeeKind, now: string): string {
  const [itemId, id] = [uuidV7(), uuidV7()];
  const stamps = { created_at: now, updated_at: now };
  insertRow(database, 'items', {
    id: itemId,
    name: feeLabels[kind],
    item_type: 'NON_STOCKED',
    archived: true,
    taxable: false,
    ...stamps,
  });
  insertRow(database, 'item_variants', { id, item_id: itemId, is_default: true, sku: `SYS-FEE-${kind}`, ...stamps });
  return id;
}
