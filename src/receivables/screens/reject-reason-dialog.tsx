import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';

/** Tells a debtor why what they say they have transferred doesn't count. */
export function RejectReasonDialog({ requestId, amount }: { requestId: string; amount: number }) {
  const close = useClose();
  const form = useForm({ reason: '' }, async ({ reason }) => {
    await call.receivables.decideTransferProof(requestId, false, reason);
    close();
  });
  return (
    <FormDialog
      form={form}
      title={`Tolak bukti ${formatRupiah(amount)}?`}
      submitLabel="Tolak"
      submitId="reason-ok"
      cancelLabel="Kembali"
      isDangerous
    >
      <TextField
        label="Alasan"
        placeholder="Belum masuk di rekening"
        autoFocus
        slotProps={{ htmlInput: { maxLength: 200, autoCapitalize: 'sentences', 'data-testid': 'reason-field' } }}
        {...form.field('reason')}
      />
    </FormDialog>
  );
}
