import { type MoneyDirection, recordAccountTransaction } from '../cash/account-transactions.ts';
import { bookExpenseOnDrawer, bookIncomeOnDrawer } from '../cash/drawer-expenses.ts';
import { hasTable, updateWhere } from '../core/database/rows.ts';
import { uuidV7 } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';

interface TipMoney {
  accountId: string;
  drawerId?: string | null;
  locationId: string | null;
  direction: MoneyDirection;
  amount: number;
  at: string;
  refType: 'tip_payout' | 'tip_payout_void';
  payoutId: string;
  note: string;
}

/** The tips that are handed over with a commission, in businesses that have tips. */
export function recordTipPayoutTransaction(context: RequestContext, money: TipMoney): void {
  const { database, session } = context;
  const { accountId, drawerId, locationId, direction, amount, at, refType, payoutId: refId, note } = money;
  if (amount === 0) return;
  const category = direction === 'OUT' ? 'OTHER_OUT' : 'OTHER_IN';
  const { userId } = session;
  const id = uuidV7();
  const entry = { id, accountId, direction, amount, at, category, refType, refId, locationId, userId, note };
  recordAccountTransaction(database, entry);
  // Nobody is asked for tips alone.
  const booking = { id, accountId, drawerId: drawerId ?? undefined, amount, reason: note };
  if (direction === 'IN') bookIncomeOnDrawer(context, booking);
  else bookExpenseOnDrawer(context, { ...booking, at });
}

/** A payout is taken back: staff gets the tips another time. */
export function releasePayoutTips(context: RequestContext, payoutId: string, at: string): void {
  const { database } = context;
  if (!hasTable(database, 'sale_tips')) return;
  const tips = database.selectAll<Row<'sale_tips'>>('SELECT * FROM sale_tips WHERE payout_id = ? ORDER BY rowid', [
    payoutId,
  ]);
  for (const tip of tips) {
    const isReturn = tip.method === 'RETURN';
    if (isReturn && tip.voided_at !== null) continue;
    const released = isReturn ? { voided_at: at } : { payout_id: null };
    updateWhere(database, 'sale_tips', released, 'id = ?', [tip.id]);
  }
  const paid = database.selectOne<Row<'account_transactions'>>(
    "SELECT * FROM account_transactions WHERE ref_type = 'tip_payout' AND ref_id = ?",
    [payoutId],
  );
  if (!paid) return;
  recordTipPayoutTransaction(context, {
    accountId: paid.account_id,
    locationId: paid.location_id,
    direction: paid.direction === 'OUT' ? 'IN' : 'OUT',
    amount: paid.amount,
    at,
    refType: 'tip_payout_void',
    payoutId,
    note: `Batal serah tip · ${paid.note ?? ''}`.trim(),
  });
}
