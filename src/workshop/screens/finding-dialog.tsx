import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';

/** For the mechanic who has found something besides. */
export function FindingDialog({ orderId }: { orderId: string }) {
  const close = useClose();
  const form = useForm(
    { text: '' },
    async ({ text }) => {
      await call.workshop.recordFinding(orderId, text);
      close();
    },
    { savedText: 'Temuan dicatat — kasir memberi harga' },
  );
  return (
    <FormDialog form={form} title="Catat temuan" submitLabel="Simpan" submitId="finding-save">
      <TextField
        label="Apa yang ditemukan?"
        placeholder="mis. Kampas rem depan tipis, perlu ganti"
        autoFocus
        multiline
        {...form.field('text')}
        slotProps={{ htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'finding-text' } }}
      />
    </FormDialog>
  );
}
