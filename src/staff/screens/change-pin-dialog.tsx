/*
 * Lets the signed-in user replace their PIN by giving the present one and typing the new one
 * twice.
 */
import { useClose } from 'kovani_mobile_ui';
import { validationError } from '../../core/errors.ts';
import { call } from '../../screen_pieces/call.ts';
import { PinField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';

/** For whoever is signed in. */
export function ChangePinDialog() {
  const close = useClose();
  const form = useForm(
    { currentPin: '', pin: '', repeat: '' },
    async ({ currentPin, pin, repeat }) => {
      // The repeat is never sent, so it has to be compared here. The error names the field it
      // belongs to.
      if (repeat !== pin) throw validationError('Ulangi PIN tidak sama', 'repeat');
      // If this call fails, close is not reached and the dialog stays open.
      await call.staff.changeOwnPin(currentPin, pin);
      close();
    },
    { savedText: 'PIN diganti' },
  );
  return (
    <FormDialog form={form} title="Ganti PIN saya" submitLabel="Simpan">
      <PinField autoFocus label="PIN sekarang" {...form.field('currentPin')} />
      <PinField label="PIN baru (4–8 angka)" {...form.field('pin')} />
      <PinField label="Ulangi PIN baru" {...form.field('repeat')} />
    </FormDialog>
  );
}
