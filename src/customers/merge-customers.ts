import { hasPermission } from '../core/access.ts';
import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError, invalidError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { sumOf } from '../core/sum-of.ts';
import { camelCase, trimOrNull } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { type CustomerView, getCustomer, getLiveCustomer, requireNotWalkIn } from './customer-view.ts';
import { addLoyaltyPoints, loyaltyPointsBalance } from './loyalty/loyalty-points.ts';
import { repairMergeChains } from './merge-chains.ts';
import { countOpenRecords, repointOpenRecords } from './open-records.ts';
import { addCustomerCredit, customerCreditBalance } from './store-credit.ts';

type Customer = Row<'customers'>;

/** What a merge would do, for whoever is about to decide on it. */
export interface MergePreview {
  mainView: CustomerView;
  mergedView: CustomerView;
  credit: number;
  points: number;
  openReceivables: number;
  openReceivablesAmount: number;
  openOrders: number;
  quotaGrants: number;
  completedSales: number;
  memberNo: string | null;
  /** What only the merged record says: the main one keeps its own limit and note, or goes on without. */
  hidden: { creditLimit: number; notes: string | null };
}

export function mergePreview(context: RequestContext, mainId: string, mergedId: string): MergePreview {
  const { database } = context;
  const [main, merged] = checkMergePair(database, mainId, mergedId);
  const open = countOpenRecords(database, mergedId, nowIso());
  const openOf = (...kinds: string[]) => sumOf(kinds.map((kind) => open.get(kind) ?? 0));
  const { owed, sales } = database.selectOne(
    `SELECT (SELECT coalesce(sum(amount - paid_amount), 0) FROM receivables WHERE customer_id = ?1 AND status = 'OPEN') AS owed,
       (SELECT count(*) FROM sales WHERE customer_id = ?1) AS sales`,
    [mergedId],
  ) as { owed: number; sales: number };
  return {
    mainView: getCustomer(context, mainId),
    mergedView: getCustomer(context, mergedId),
    credit: customerCreditBalance(database, mergedId),
    points: loyaltyPointsBalance(database, mergedId),
    openReceivables: openOf('openReceivables'),
    openReceivablesAmount: owed,
    openOrders: openOf('serviceOrders', 'heldSales', 'fnbOrders'),
    quotaGrants: openOf('quotaGrants'),
    completedSales: sales,
    memberNo: main.member_no ?? merged.member_no,
    hidden: {
      creditLimit: merged.credit_limit === main.credit_limit ? 0 : merged.credit_limit,
      notes: trimOrNull(merged.notes) === trimOrNull(main.notes) ? null : trimOrNull(merged.notes),
    },
  };
}

export interface MergeResult {
  mainId: string;
  /** How much of each kind went to the main record. */
  moved: Record<string, number>;
}

/**
 * Folds one record of a person into another, because somebody said that they are the same. Balance and points go by
 * bookings on both sides, work in progress gets its new customer, and everything finished stays where it is.
 */
export function mergeCustomers(context: RequestContext, mainId: string, mergedId: string): MergeResult {
  requireMergeRight(context);
  const { database, session } = context;
  return runInTransaction(database, () => {
    const [main, merged] = checkMergePair(database, mainId, mergedId);
    const now = nowIso();
    const credit = customerCreditBalance(database, mergedId);
    const points = loyaltyPointsBalance(database, mergedId);
    const cause = { kind: 'ADJUST', refType: 'customer_merge', refId: uuidV7(), at: now } as const;
    const given = { ...cause, customerId: mergedId, note: `Digabung ke ${main.name}` };
    const taken = { ...cause, customerId: mainId, note: `Gabungan dari ${merged.name}` };
    if (credit !== 0) {
      addCustomerCredit(context, { ...given, amount: -credit });
      addCustomerCredit(context, { ...taken, amount: credit });
    }
    const moved = repointOpenRecords(database, mergedId, mainId, now);
    if (points !== 0) {
      addLoyaltyPoints(context, { ...given, points: -points });
      addLoyaltyPoints(context, { ...taken, points });
    }

    const { change, filled } = emptyFieldsFilled(main, merged);
    const memberNo = change.member_no ? null : merged.member_no;
    // The number leaves the one record before it comes to the other: no two may have it.
    const followed = { merged_into: mainId, member_no: memberNo };
    updateWhere(database, 'customers', followed, 'id = ?', [mergedId]);
    updateWhere(database, 'customers', change, 'id = ?', [mainId]);
    const mergedBefore = repairMergeChains(database, mergedId, mainId, now);

    const amounts = Object.entries({ credit, points, mergedBefore }).filter(([, amount]) => amount !== 0);
    const result = { mainId, moved: Object.fromEntries([...moved, ...amounts].sort()) };
    const { id, name, phone, member_no } = merged;
    writeAuditLog(database, session.userId, 'MERGE_CUSTOMER', 'customers', {
      at: now,
      entityId: mergedId,
      note: given.note,
      before: { id, name, phone, memberNo: member_no },
      after: { mergedInto: mainId, mainName: main.name, filled, moved: result.moved },
    });
    return result;
  });
}

/** What the main record doesn't know, it learns from the other. An empty text is an answer too. */
function emptyFieldsFilled(main: Customer, merged: Customer): { change: Partial<Customer>; filled: string[] } {
  const change: Partial<Customer> = {};
  for (const column of ['phone', 'email', 'address', 'birth_date'] as const) {
    if (main[column] === null && merged[column] !== null) change[column] = merged[column];
  }
  const filled = Object.keys(change).map(camelCase);
  if (main.member_no === null && merged.member_no !== null) {
    change.member_no = merged.member_no;
    change.member_since = main.member_since ?? merged.member_since;
    filled.push('memberNo', 'memberSince');
  }
  return { change, filled: filled.sort() };
}

/** Balances change hands without a customer at the counter. */
export function requireMergeRight(context: RequestContext): void {
  if (!hasPermission(context, 'finance.manage')) {
    throw new AppError('FORBIDDEN', 'Menggabungkan pelanggan memerlukan hak kelola keuangan');
  }
}

function checkMergePair(database: AppDatabase, mainId: string, mergedId: string): [main: Customer, merged: Customer] {
  if (mainId === mergedId) throw invalidError('Pilih dua pelanggan yang berbeda');
  requireNotWalkIn(mainId);
  requireNotWalkIn(mergedId);
  return [findUnmerged(database, mainId), findUnmerged(database, mergedId)];
}

function findUnmerged(database: AppDatabase, customerId: string): Customer {
  const customer = getLiveCustomer(database, customerId);
  if (customer.merged_into !== null) throw invalidError(`Pelanggan ${customer.name} sudah digabung ke pelanggan lain`);
  return customer;
}
