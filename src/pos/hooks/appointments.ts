import { recordAccountTransaction } from '../../cash/account-transactions.ts';
import { recordCashMovement } from '../../cash/cash-movements.ts';
import type { SaleHook } from '../../catalog/pricing/sale-hooks.ts';
import { writeAuditLog } from '../../core/audit.ts';
import { hasTable, updateWhere } from '../../core/database/rows.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';

/** With the payment of an appointment its tips go back, and the customer is being served again. */
export const appointmentsHook: SaleHook = {
  afterSaleVoided(context, sale, _items, at) {
    if (!hasTable(context.database, 'appointments')) return;
    if (hasTable(context.database, 'sale_tips')) returnTips(context, sale, at);
    reopenAppointment(context, sale);
  },
};

function returnTips(context: RequestContext, { id, number, shift_id }: Row<'sales'>, at: string): void {
  const { database, session } = context;
  const reason = `Void tip · ${number}`;
  const tips = database.selectAll<Row<'sale_tips'>>(
    'SELECT * FROM sale_tips WHERE sale_id = ? AND voided_at IS NULL ORDER BY rowid',
    [id],
  );
  for (const tip of tips) {
    const { amount } = tip;
    updateWhere(database, 'sale_tips', { voided_at: at }, 'id = ?', [tip.id]);
    if (tip.method === 'CASH' && shift_id !== null) {
      recordCashMovement(context, { shiftId: shift_id, type: 'OUT', amount, reason });
    }
    const booking = database.selectOne<{ accountId: string }>(
      "SELECT account_id AS accountId FROM account_transactions WHERE ref_type = 'sale_tip' AND ref_id = ? LIMIT 1",
      [tip.id],
    );
    if (!booking) continue;
    recordAccountTransaction(database, {
      accountId: booking.accountId,
      direction: 'OUT',
      amount,
      at,
      category: 'OTHER_OUT',
      refType: 'sale_tip_void',
      refId: tip.id,
      userId: session.userId,
      note: reason,
    });
  }
}

function reopenAppointment({ database, session }: RequestContext, { id, number }: Row<'sales'>): void {
  const appointment = database.selectOne<Pick<Row<'appointments'>, 'id' | 'status' | 'done_at'>>(
    'SELECT id, status, done_at FROM appointments WHERE sale_id = ? LIMIT 1',
    [id],
  );
  if (!appointment) return;
  const isOver = appointment.status === 'NO_SHOW' || appointment.status === 'CANCELLED';
  const { status, done_at } = isOver ? appointment : { status: 'IN_SERVICE', done_at: null };
  updateWhere(database, 'appointments', { status, done_at, sale_id: null }, 'id = ?', [appointment.id]);
  writeAuditLog(database, session.userId, 'UPDATE', 'appointments', {
    entityId: appointment.id,
    before: { status: appointment.status, saleId: id },
    after: { status, saleId: null },
    note: `Transaksi ${number} di-void`,
  });
}
