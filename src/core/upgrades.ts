import type { AppDatabase } from './database/database.ts';
import { runInTransaction } from './database/transaction.ts';
import { readMeta, writeMeta } from './settings.ts';

/** What an older store gets once: whatever its owner makes of it afterwards stays. */
export interface Upgrade {
  /** Remembers on the device that it was done. */
  key: string;
  /** Waits until there is a store; otherwise a device without one counts as done. */
  needsStore: boolean;
  /** Only stores of this trade get it. */
  businessType?: string;
  run: (database: AppDatabase) => void;
}

/** Does what this device hasn't done yet, in the order of the list. */
export function runUpgrades(database: AppDatabase, upgrades: readonly Upgrade[]): void {
  for (const { key, needsStore, businessType, run } of upgrades) {
    if (readMeta(database, key) !== null || (needsStore && !hasOwnerRole(database))) continue;
    if (businessType !== undefined && !isOfTrade(database, businessType)) continue;
    runInTransaction(database, () => {
      run(database);
      writeMeta(database, key, '1');
    });
  }
}

const isOfTrade = (database: AppDatabase, businessType: string): boolean =>
  database.selectOne('SELECT 1 FROM business_profile WHERE business_type = ?', [businessType]) !== null;

export const hasOwnerRole = (database: AppDatabase): boolean =>
  database.selectOne("SELECT id FROM roles WHERE system_role = 'OWNER' LIMIT 1") !== null;
