/*
 * Gives an owner a new PIN without asking for the old one. The fields take their form from
 * outside, so any form with these three values can show them; the dialog brings its own form,
 * compares the two PINs and sends the owner's id with the new one.
 */
import { useClose } from 'kovani_mobile_ui';
import { validationError } from '../../core/errors.ts';
import { call } from '../../screen_pieces/call.ts';
import { PinField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { type Form, useForm } from '../../screen_pieces/use-form.ts';
import type { Owner } from '../forgotten-pin.ts';

interface NewOwnerPinProps {
  owners: readonly Owner[];
  /**
   * Must hold an ownerId even when there is one owner, because the choice is then not shown.
   */
  form: Form<{ ownerId: string; pin: string; repeat: string }>;
}

/** For an owner who has forgotten theirs. */
export const NewOwnerPin = ({ owners, form }: NewOwnerPinProps) => (
  <>
    {owners.length > 1 && <SelectField label="Pemilik" options={owners} {...form.choice('ownerId')} />}
    <PinField label="PIN baru (4–8 angka)" {...form.field('pin')} />
    <PinField label="Ulangi PIN baru" {...form.field('repeat')} />
  </>
);

/** On a phone that the server's operator has let in. */
export function NewOwnerPinDialog({ owners }: Pick<NewOwnerPinProps, 'owners'>) {
  const close = useClose();
  // The first owner is chosen beforehand: with a single owner, nothing else on the screen would
  // set the id.
  const known = { ownerId: owners[0]?.id ?? '', pin: '', repeat: '' };
  const form = useForm(
    known,
    async ({ ownerId, pin, repeat }) => {
      // Stops before the call, so two different PINs change nothing.
      if (repeat !== pin) throw validationError('Ulangi PIN tidak sama', 'repeat');
      await call.staff.renewOwnerPin(ownerId, pin);
      close();
    },
    { savedText: 'PIN pemilik diganti' },
  );
  return (
    <FormDialog form={form} title="PIN baru untuk pemilik" submitLabel="Simpan">
      <NewOwnerPin owners={owners} form={form} />
    </FormDialog>
  );
}
