import { recordAccountTransaction } from '../cash/account-transactions.ts';
import { findRow, insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { followingEntryId, voidEntryId } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { isAutoDailyDrawerSql } from '../core/shift-kinds.ts';
import { sumOf } from '../core/sum-of.ts';
import { writeSilently } from '../core/sync-settings.ts';
import { nowIso } from '../core/time.ts';
import { addCustomerCredit } from '../customers/store-credit.ts';
import { writeAndRecount } from '../sync/stored-sums.ts';
import { postReturnedLine } from './refund-sale.ts';
import { watchedSince } from './settle-voided-sales.ts';
import { getSale } from './stored-sale.ts';

/** How the key of a return begins that undoes another; the id of that one's line comes next. */
const undoing = 'surplus-';

/**
 * Two phones that don't know of each other may take back more of a sale than was sold. What came too much is undone by a
 * return of less than nothing, at the same time: so all sums and reports are right by themselves.
 */
export function undoSurplusReturns(context: RequestContext): void {
  const { database } = context;
  runInTransaction(database, () => {
    const items = database.selectAll<Pick<Row<'sale_items'>, 'id' | 'qty_milli'>>(
      `SELECT DISTINCT i.id, i.qty_milli
       FROM refunds r JOIN sales s ON s.id = r.sale_id
         JOIN refund_items ri ON ri.refund_id = r.id JOIN sale_items i ON i.id = ri.sale_item_id
       WHERE r.at > ? AND s.status = 'COMPLETED'
         AND (i.refunded_qty_milli > i.qty_milli OR r.idempotency_key GLOB '${undoing}*')
       ORDER BY i.id`,
      [watchedSince()],
    );
    for (const { id, qty_milli: soldMilli } of items) {
      const lines = database.selectAll<ReturnedLine>(
        `SELECT ri.*, coalesce(r.idempotency_key, '') AS key FROM refund_items ri JOIN refunds r ON r.id = ri.refund_id
         WHERE ri.sale_item_id = ? ORDER BY r.at, r.id`,
        [id],
      );
      let leftMilli = soldMilli;
      for (const line of lines) {
        if (line.key.startsWith(undoing)) continue;
        const keptMilli = Math.min(leftMilli, line.qty_milli);
        leftMilli -= keptMilli;
        // Phones that have heard of other returns so far may have undone less, or more.
        const undone = lines.filter(({ key }) => key.startsWith(undoing + line.id));
        keepOfReturn(context, line, undone, keptMilli);
      }
    }
  });
}

interface ReturnedLine extends Row<'refund_items'> {
  /** Of the return. */
  key: string;
}

/** Leaves so much of a returned line, whatever has been undone of it before. */
function keepOfReturn(
  context: RequestContext,
  line: ReturnedLine,
  undone: readonly ReturnedLine[],
  keptMilli: number,
): void {
  const all = [line, ...undone];
  const qtyMilli = keptMilli - sumOf(all.map(({ qty_milli }) => qty_milli));
  if (qtyMilli === 0) return;
  const keptAmount = Math.round((line.amount * keptMilli) / line.qty_milli);
  const amount = keptAmount - sumOf(all.map((part) => part.amount));

  const { database } = context;
  const returned = findRow(database, 'refunds', line.refund_id) as Row<'refunds'>;
  const item = findRow(database, 'sale_items', line.sale_item_id) as Row<'sale_items'>;
  const sale = getSale(database, item.sale_id);
  const id = followingEntryId(`surplus|${line.id}|${qtyMilli}`, undone);
  const number = `${returned.number}-x${id.slice(-4)}`;
  const reason = `Batal ${returned.number}: sudah diretur di HP lain`;
  const credit = amount === 0 ? 0 : Math.round((amount * returned.receivable_credit) / returned.total);
  insertRow(database, 'refunds', {
    ...returned,
    id,
    number,
    reason,
    total: amount,
    receivable_credit: credit,
    shift_id: openDrawer(context, returned.shift_id),
    idempotency_key: `${undoing}${line.id}-${id}`,
  });
  writeSilently(database, () => writeAndRecount(database, new Map([['refunds', [id]]]), () => undefined));
  const handedIn = database.selectOne<{ locationId: string; at: string }>(
    "SELECT location_id AS locationId, at FROM stock_movements WHERE ref_type = 'refund' AND ref_id = ?",
    [returned.id],
  );
  const refund = { id, number, ...(handedIn ?? { locationId: sale.location_id, at: returned.at }) };
  postReturnedLine(context, refund, { item, qtyMilli, amount, restock: line.restock === 1 }, reason, sale);
  if (amount !== credit) movePaidMoney(context, returned, refund, amount - credit, reason);
}

/** Who closed a shift has counted its cash, and that count stays. */
const openDrawer = ({ database }: RequestContext, shiftId: string | null): string | null =>
  database.selectOne<{ id: string }>(
    `SELECT id FROM shifts WHERE id = ? AND (status = 'OPEN' OR ${isAutoDailyDrawerSql})`,
    [shiftId],
  )?.id ?? null;

/** Money goes back to where the return took it from, be it an account or the customer's balance. */
function movePaidMoney(
  context: RequestContext,
  returned: Row<'refunds'>,
  { id }: Pick<Row<'refunds'>, 'id'>,
  amount: number,
  note: string,
): void {
  const { database } = context;
  const booking = { id: voidEntryId(id), at: nowIso(), refType: 'refund', refId: id, note };
  const ofReturn = "WHERE ref_type = 'refund' AND ref_id = ?";
  const payment = database.selectOne<Row<'account_transactions'>>(`SELECT * FROM account_transactions ${ofReturn}`, [
    returned.id,
  ]);
  const credit = database.selectOne<Row<'customer_credits'>>(`SELECT * FROM customer_credits ${ofReturn}`, [
    returned.id,
  ]);
  if (payment) {
    recordAccountTransaction(database, {
      ...booking,
      accountId: payment.account_id,
      locationId: payment.location_id,
      direction: amount > 0 ? 'OUT' : 'IN',
      amount: Math.abs(amount),
      category: 'REFUND',
      userId: returned.user_id,
    });
  }
  if (credit) addCustomerCredit(context, { ...booking, customerId: credit.customer_id, amount, kind: 'REFUND' });
}
