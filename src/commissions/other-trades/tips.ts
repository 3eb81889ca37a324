import { findRow, hasTable, insertRow, updateWhere } from '../../core/database/rows.ts';
import { notFoundError } from '../../core/errors.ts';
import { uuidV5 } from '../../core/ids.ts';
import type { RequestContext } from '../../core/request-context.ts';

/** A tip that a payout hands over, or takes back because its sale was voided after it had been paid. */
export interface TipLine {
  tipId: string;
  saleId: string;
  saleNumber: string;
  /** Below 0 for what is taken back. */
  amount: number;
  /** "RETURN" for what is taken back. */
  method: string;
}

const tipLines = `SELECT t.id AS tipId, t.sale_id AS saleId, coalesce(s.number, '-') AS saleNumber, t.amount, t.method
  FROM sale_tips t LEFT JOIN sales s ON s.id = t.sale_id`;

/** What the next payout owes: the tips of its period, less those of voided sales that were paid before. */
export function tipsToHandOver({ database }: RequestContext, staffUserId: string, from: string, to: string): TipLine[] {
  if (!hasTable(database, 'sale_tips')) return [];
  const unpaid = database.selectAll<TipLine>(
    `${tipLines} WHERE t.staff_user_id = ? AND t.at >= ? AND t.at <= ? AND t.payout_id IS NULL AND t.voided_at IS NULL
       AND t.method <> 'RETURN' ORDER BY t.at, t.rowid`,
    [staffUserId, from, to],
  );
  const paidInVain = database.selectAll<TipLine>(
    `${tipLines} JOIN commission_payouts p ON p.id = t.payout_id AND p.voided_at IS NULL
     WHERE t.staff_user_id = ? AND t.voided_at IS NOT NULL AND t.method <> 'RETURN' ORDER BY t.voided_at, t.rowid`,
    [staffUserId],
  );
  const isSettled = ({ tipId }: TipLine) =>
    database.selectOne('SELECT 1 FROM sale_tips WHERE id = ? AND voided_at IS NULL', [returnIdOf(tipId)]) !== null;
  const due = paidInVain.filter((tip) => !isSettled(tip));
  return [...unpaid, ...due.map((tip) => ({ ...tip, amount: -tip.amount, method: 'RETURN' }))];
}

/** One tip is taken back once, whichever device does it. */
const returnIdOf = (tipId: string): string =>
  uuidV5('6f1d4b2a-8c3e-5d7f-9a0b-1c2d3e4f5a6b', `sale_tip_return:${tipId}`);

export function linkTipsToPayout(
  { database }: RequestContext,
  { payoutId, staffUserId, tips, at }: { payoutId: string; staffUserId: string; tips: readonly TipLine[]; at: string },
): void {
  const find = (id: string) => findRow(database, 'sale_tips', id);
  for (const { tipId, saleId, amount } of tips) {
    if (amount >= 1) {
      if (!find(tipId)) throw notFoundError('Tip');
      updateWhere(database, 'sale_tips', { payout_id: payoutId }, 'id = ?', [tipId]);
      continue;
    }
    const id = returnIdOf(tipId);
    const earlier = find(id);
    if (earlier) {
      const again = { payout_id: payoutId, voided_at: null, at };
      updateWhere(database, 'sale_tips', again, 'id = ?', [id]);
    } else {
      insertRow(database, 'sale_tips', {
        id,
        sale_id: saleId,
        staff_user_id: staffUserId,
        amount,
        method: 'RETURN',
        at,
        payout_id: payoutId,
        created_at: at,
        updated_at: at,
      });
    }
  }
}

/** What a payout handed over, for its slip. */
export const tipsOfPayout = ({ database }: RequestContext, payoutId: string): TipLine[] =>
  hasTable(database, 'sale_tips')
    ? database.selectAll<TipLine>(
        `${tipLines} WHERE t.payout_id = ? AND (t.voided_at IS NULL OR t.method <> 'RETURN') ORDER BY t.rowid`,
        [payoutId],
      )
    : [];
