import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';

/** Keeps what a customer has said about a debt. */
export function ReceivableNoteDialog({ receivableId }: { receivableId: string }) {
  const close = useClose();
  const form = useForm(
    { note: '' },
    async ({ note }) => {
      await call.receivables.addReceivableNote(receivableId, note);
      close();
    },
    { savedText: 'Catatan disimpan' },
  );
  return (
    <FormDialog form={form} title="Catatan penagihan" submitLabel="Simpan" submitId="receivable-note-save">
      <TextField
        multiline
        rows={3}
        autoFocus
        placeholder="Mis. janji bayar hari Jumat"
        slotProps={{ htmlInput: { 'aria-label': 'Catatan', 'data-testid': 'receivable-note' } }}
        {...form.field('note')}
      />
    </FormDialog>
  );
}
