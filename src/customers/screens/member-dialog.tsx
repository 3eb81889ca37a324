import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import type { CustomerView } from '../customer-view.ts';

/** Makes a customer a member, and closes with the member number. */
export function MemberDialog({ customer: { id, name, email } }: { customer: CustomerView }) {
  const close = useClose<string>();
  const form = useForm({ email: '' }, async (values) => close(await call.customers.registerMember(id, values.email)));
  return (
    <FormDialog form={form} title={`Jadikan ${name} member`} submitLabel="Jadikan member" submitId="member-register">
      <Typography>Nomor member dibuat otomatis. Poin dicatat setiap belanja.</Typography>
      {!email && (
        <TextField
          label="E-mail (opsional)"
          type="email"
          {...form.field('email')}
          slotProps={{ htmlInput: { 'data-testid': 'customer-email' } }}
        />
      )}
    </FormDialog>
  );
}
