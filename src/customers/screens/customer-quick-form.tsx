import Alert from '@mui/material/Alert';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { call } from '../../core/screens/call.ts';
import { FormDialog } from '../../core/screens/form-dialog.tsx';
import { useForm } from '../../core/screens/use-form.ts';
import { useRead } from '../../core/screens/use-read.ts';
import type { CustomerView } from '../customer-view.ts';
import { newCustomerFromSearch } from '../phone-numbers.ts';

/** On a low screen what has just appeared may stand below the edge. */
const showFully = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' });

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
        <Alert ref={showFully} severity="warning" variant="outlined" icon={false} data-testid="phone-taken">
          Nomor ini sudah dipakai pelanggan <strong>{phoneOwner.name}</strong>
          {phoneOwner.memberNo && ` · ${phoneOwner.memberNo}`}
          {phoneOwner.phone && ` (${phoneOwner.phone})`}
          <Box sx={{ mt: 1 }}>
            <Button variant="outlined" data-testid="phone-taken-use" onClick={() => close(phoneOwner)}>
              Pakai pelanggan ini
            </Button>
          </Box>
        </Alert>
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
