import Button from '@mui/material/Button';
import Typography from '@mui/material/Typography';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { lineTotal } from '../../service_orders/bill/line-totals.ts';
import type { EstimateLine } from '../order-estimate.ts';

/**
 * Before an order is ready: who has answered once can still refuse what was added since, though it is done. Gives the
 * lines that are left undone, about which the pickup asks; null while somebody has yet to ask now.
 */
export function useYesCheck(): (orderId: string) => Promise<string[] | null> {
  const { showDialog } = useNavigator();
  const leftUndone = async (orderId: string): Promise<string[] | null> => {
    const { question, lines } = (await call.workshop.loadServiceOrder(orderId)).estimate;
    const asked = question?.wasAnswered ? lines.filter(({ line }) => question.awaiting.includes(line.id)) : [];
    if (asked.length === 0) return [];
    const isLeft = await showDialog<boolean>(<YesDialog orderId={orderId} asked={asked} />);
    if (isLeft) return asked.map(({ line }) => line.id);
    return isLeft === false ? leftUndone(orderId) : null;
  };
  return leftUndone;
}

/** Stays until the yes is noted: on a weak line it takes a while to hear whether the customer has just answered by link. */
function YesDialog({ orderId, asked }: { orderId: string; asked: readonly EstimateLine[] }) {
  const close = useClose<boolean>();
  const form = useForm({}, async () => {
    // With what it cost when they were asked: a colleague may have changed that since, or added more.
    const yes = asked.map(({ line }) => ({ lineId: line.id, decision: 'APPROVED' as const, total: lineTotal(line) }));
    await call.workshop.recordLineDecisions(orderId, yes, 'IN_STORE', { isDone: true }).catch((error) => {
      // What was asked has changed, or was just answered by link: the order tells.
      close();
      throw error;
    });
    close(false);
  });
  return (
    <FormDialog
      form={form}
      title="Pelanggan sudah setuju?"
      cancelLabel="Belum, tanya dulu"
      submitLabel="Sudah setuju"
      submitId="late-work-agreed"
      otherActions={
        <Button disabled={form.busy} onClick={() => close(true)}>
          Tidak dikerjakan
        </Button>
      }
    >
      <Typography data-testid="late-work" sx={{ whiteSpace: 'pre-line' }}>
        {[...new Set(asked.map(({ line }) => line.description))].join('\n')}
      </Typography>
    </FormDialog>
  );
}
