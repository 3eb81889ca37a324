import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { CustomerView } from '../customer-view.ts';
import { newCustomerFromSearch } from '../new-customer-from-search.ts';
import { PhoneTaken } from './phone-taken.tsx';

/** Adds a customer on the spot. Closes with that one, or with the one who has the number already. */
export function CustomerQuickForm({ prefill }: { prefill: string }) {
  const close = useClose<CustomerView>();
  const start = newCustomerFromSearch(prefill);
  const form = useForm({ ...start, email: '' }, async (values) =>
    close(await call.customers.quickCreateCustomer(values)),
  );
  const phoneOwner = useRead(call.customers.findCustomerWithSamePhone, form.values.phone);

  return (
    <FormDialog
      form={form}
      title="Pelanggan baru"
      submitLabel="Simpan"
      submitId="new-customer-save"
      isReady={!phoneOwner}
    >
      <TextField
        label="Nama"
        autoFocus={start.name === ''}
        {...form.field('name')}
        slotProps={{ htmlInput: { autoCapitalize: 'words', 'data-testid': 'new-customer-name' } }}
      />
      <TextField
        label="No. HP / WhatsApp (opsional)"
        type="tel"
        autoFocus={start.name !== ''}
        {...form.field('phone', 'Untuk pengingat tagihan lewat WhatsApp')}
        slotProps={{ htmlInput: { 'data-testid': 'new-customer-phone' } }}
      />
      {phoneOwner && (
        <PhoneTaken owner={phoneOwner} action={{ label: 'Pakai pelanggan ini', run: () => close(phoneOwner) }} />
      )}
      <TextField
        label="E-mail (opsional)"
        type="email"
        {...form.field('email')}
        slotProps={{ htmlInput: { 'data-testid': 'customer-email' } }}
      />
    </FormDialog>
  );
}
