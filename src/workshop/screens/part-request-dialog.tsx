import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';

/** For a mechanic who can't go on. */
export function PartRequestDialog({ orderId }: { orderId: string }) {
  const close = useClose();
  const form = useForm(
    { parts: '' },
    async ({ parts }) => {
      await call.workshop.requestPartsForOrder(orderId, parts);
      close();
    },
    { savedText: 'Order menunggu part' },
  );
  return (
    <FormDialog form={form} title="Minta part" submitLabel="Kirim" submitId="parts-save">
      <TextField
        label="Part yang dibutuhkan"
        placeholder="mis. Kampas rem depan Vario 1 set"
        autoFocus
        multiline
        {...form.field('parts')}
        slotProps={{ htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'parts-text' } }}
      />
    </FormDialog>
  );
}
