import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { withWholeNumbers } from '../../screen_pieces/list-row.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import type { OutletChoice } from '../order-transfers.ts';

interface MoveOrderDialogProps {
  order: { id: string; number: string };
  targets: readonly OutletChoice[];
}

const longestReason = 200;

/** Sends an order on to another outlet. */
export function MoveOrderDialog({ order: { id, number }, targets }: MoveOrderDialogProps) {
  const close = useClose();
  const { showMessage } = useFeedback();
  const [only] = targets.length === 1 ? targets : [];
  const form = useForm({ toLocationId: only?.id ?? null, reason: '' }, async ({ toLocationId, reason }) => {
    if (toLocationId === null) return;
    const hasMoved = await call.serviceOrders.sendOrderTransfer(id, toLocationId, reason);
    close();
    showMessage(hasMoved ? 'Order dipindah' : 'Order dikirim — menunggu diterima cabang tujuan');
  });
  const { toLocationId, reason } = form.values;
  return (
    <FormDialog
      form={form}
      title={`Pindah ${withWholeNumbers(number)}`}
      submitLabel="Kirim"
      submitId="transfer-send"
      isReady={toLocationId !== null}
    >
      <Typography>
        Order pindah setelah diterima cabang tujuan (pemindahan oleh Pemilik langsung diterima). Pembayaran yang sudah
        masuk tetap tercatat di cabang penerima uangnya.
      </Typography>
      <SelectField id="transfer-to" label="Cabang tujuan" options={targets} {...form.choice('toLocationId')} />
      <TextField
        label="Alasan"
        placeholder="mis. dikerjakan di bengkel pusat"
        multiline
        {...form.field('reason', `${reason.length}/${longestReason}`)}
        slotProps={{
          htmlInput: { maxLength: longestReason, autoCapitalize: 'sentences', 'data-testid': 'transfer-reason' },
        }}
      />
    </FormDialog>
  );
}
