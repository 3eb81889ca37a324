import { defineTables } from './table.ts';

/** What staff earn with their work, and what they were paid. */
export const commissionTables = defineTables({
  commission_rules: {
    builds: ['carwash', 'workshop', 'care', 'pet', 'mitra'],
    syncKey: ['id'],
    columns: {
      id: 'TEXT PRIMARY KEY NOT NULL',
      staff_user_id: 'TEXT',
      scope: "TEXT NOT NULL DEFAULT 'ALL'",
      target_id: 'TEXT',
      type: "TEXT NOT NULL DEFAULT 'PERCENT'",
      value: 'INTEGER NOT NULL DEFAULT 0',
      active: 'INTEGER NOT NULL DEFAULT true',
      created_at: 'TEXT NOT NULL',
      updated_at: 'TEXT NOT NULL',
      deleted_at: 'TEXT',
      version: 'INTEGER NOT NULL DEFAULT 1',
    },
  },
  commission_payouts: {
    builds: ['carwash', 'workshop', 'care', 'pet', 'mitra'],
    syncKey: ['id'],
    merge: { sticky: ['voided_at', 'void_reason'] },
    columns: {
      id: 'TEXT PRIMARY KEY NOT NULL',
      number: 'TEXT NOT NULL',
      staff_user_id: 'TEXT NOT NULL REFERENCES users(id)',
      period_from: 'TEXT NOT NULL',
      period_to: 'TEXT NOT NULL',
      amount: 'INTEGER NOT NULL DEFAULT 0',
      account_id: 'TEXT',
      paid_at: 'TEXT NOT NULL',
      note: 'TEXT',
      user_id: 'TEXT',
      created_at: 'TEXT NOT NULL',
      updated_at: 'TEXT NOT NULL',
      expense_id: 'TEXT',
      voided_at: 'TEXT',
      void_reason: 'TEXT',
      work_json: 'TEXT',
    },
    indexes: {
      commission_payouts_number_unique: 'UNIQUE (number)',
    },
  },
});
