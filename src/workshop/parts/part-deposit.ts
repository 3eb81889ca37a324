import { formatRupiah, roundHalfAwayFromZero } from '../../core/formats.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { estimateTotalOfLines } from '../../service_orders/bill/line-totals.ts';
import { latestApprovalsByLine, standingAnswers } from '../../service_orders/line-approvals.ts';
import { type ServiceOrder, serviceOrderLines } from '../../service_orders/order-records.ts';
import { type WorkshopSettings, workshopSettings } from '../../store/workshop-settings.ts';

/** What a customer has to pay before the workshop buys parts of this price for them. */
export const partDepositAmount = ({ partDeposit }: Pick<WorkshopSettings, 'partDeposit'>, total: number): number =>
  partDeposit.required ? roundHalfAwayFromZero((total * partDeposit.percent) / 100) : 0;

/** The same for an order, once the given line is ordered too. */
export function partDepositRequired({ database }: RequestContext, orderId: string, lineId: string): number {
  const latest = latestApprovalsByLine(standingAnswers(database, orderId));
  const ordered = serviceOrderLines(database, orderId).filter(
    ({ id, special_order }) => (id === lineId || special_order === 1) && latest.get(id)?.decision !== 'DECLINED',
  );
  return partDepositAmount(workshopSettings(database), estimateTotalOfLines(ordered));
}

/** Why a part can't be ordered yet, or null. */
export function partDepositShortMessage(
  context: RequestContext,
  { id, deposit_amount: deposit }: ServiceOrder,
  lineId: string,
): string | null {
  const required = partDepositRequired(context, id, lineId);
  if (deposit >= required) return null;
  const { percent } = workshopSettings(context.database).partDeposit;
  return `DP minimal ${formatRupiah(required)} (${percent}% dari part pesanan) wajib diterima dulu sebelum part dipesan.`;
}
