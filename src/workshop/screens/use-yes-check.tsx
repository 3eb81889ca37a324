import { useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { lineTotal } from '../../service_orders/bill/line-totals.ts';

/**
 * Before an order is ready: who has answered once can still refuse what was added since, though it is done. False while
 * somebody has yet to ask them about it.
 */
export function useYesCheck(): (orderId: string) => Promise<boolean> {
  const { showDialog } = useNavigator();
  const isAgreed = async (orderId: string): Promise<boolean> => {
    const { question, lines } = (await call.workshop.loadServiceOrder(orderId)).estimate;
    const asked = question?.wasAnswered ? lines.filter(({ line }) => question.awaiting.includes(line.id)) : [];
    if (asked.length === 0) return true;
    const isYes = await showDialog<boolean>(
      <ConfirmDialog
        title="Pelanggan sudah setuju?"
        text={[...new Set(asked.map(({ line }) => line.description))].join('\n')}
        cancelLabel="Belum, tanya dulu"
        confirmLabel="Sudah setuju"
        ids={{ text: 'late-work', confirm: 'late-work-agreed', cancel: 'late-work-ask' }}
      />,
    );
    if (!isYes) return false;
    // With what it cost when they were asked: a colleague may have changed that since, or added more.
    const yes = asked.map(({ line }) => ({ lineId: line.id, decision: 'APPROVED' as const, total: lineTotal(line) }));
    await call.workshop.recordLineDecisions(orderId, yes, 'IN_STORE', { isDone: true });
    return isAgreed(orderId);
  };
  return isAgreed;
}
