import Alert from '@mui/material/Alert';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { errorMessageText } from '../../core/errors.ts';
import { call } from '../../core/screens/call.ts';
import { FormDialog } from '../../core/screens/form-dialog.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import { useFields } from '../../core/screens/use-fields.ts';
import { useRead } from '../../core/screens/use-read.ts';
import { checkCustomerName, validateEmail } from '../customer-fields.ts';
import type { CustomerView } from '../customer-view.ts';
import { newCustomerFromSearch } from '../phone-numbers.ts';

/** What the check has against the text, in the words that saving would refuse it with. */
function refusalOf(check: (text: string) => unknown, text: string): string | undefined {
  try {
    check(text);
    return undefined;
  } catch (error) {
    return errorMessageText(error);
  }
}

/** On a low screen what has just appeared may stand below the edge. */
const showFully = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' });

/** Adds a customer on the spot. Closes with that one, or with the one who has the number already. */
export function CustomerQuickForm({ prefill }: { prefill: string }) {
  const close = useClose<CustomerView>();
  const start = newCustomerFromSearch(prefill);
  const { form, values, field, validate } = useFields({ ...start, email: '' }, ({ name, email }) => ({
    name: refusalOf(checkCustomerName, name),
    email: refusalOf(validateEmail, email),
  }));
  const phoneOwner = useRead(call.customers.findCustomerWithSamePhone, values.phone);
  const save = useAction(async () => {
    if (validate()) close(await call.customers.quickCreateCustomer(values));
  });

  return (
    <FormDialog
      ref={form}
      title="Pelanggan baru"
      submitLabel="Simpan"
      submitId="new-customer-save"
      isReady={!phoneOwner}
      busy={save.busy}
      onSubmit={save.run}
    >
      <TextField
        label="Nama"
        autoFocus={start.name === ''}
        {...field('name')}
        slotProps={{ htmlInput: { autoCapitalize: 'words', 'data-testid': 'new-customer-name' } }}
      />
      <TextField
        label="No. HP / WhatsApp (opsional)"
        type="tel"
        autoFocus={start.name !== ''}
        {...field('phone', 'Untuk pengingat tagihan lewat WhatsApp')}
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
        {...field('email')}
        slotProps={{ htmlInput: { 'data-testid': 'customer-email' } }}
      />
    </FormDialog>
  );
}
