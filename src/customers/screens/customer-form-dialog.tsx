import Cake from '@mui/icons-material/CakeOutlined';
import Clear from '@mui/icons-material/Close';
import IconButton from '@mui/material/IconButton';
import InputAdornment from '@mui/material/InputAdornment';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { amountFieldText, amountFromField } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { useDatePicker } from '../../screen_pieces/date-picker.tsx';
import { MoneyField, writeCapitals } from '../../screen_pieces/fields.tsx';
import { ChipRow, ChoiceChip } from '../../screen_pieces/filters.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { CustomerForm } from '../customer-form.ts';
import { birthDateText } from '../customer-texts.ts';
import { newCustomerFromSearch } from '../new-customer-from-search.ts';
import { PhoneTaken } from './phone-taken.tsx';

interface CustomerFormDialogProps {
  /** Null for a new customer. */
  customerId: string | null;
  /** What was searched for in vain. */
  prefill?: string;
}

/** Adds or changes a customer, and closes with the id. */
export function CustomerFormDialog({ customerId, prefill = '' }: CustomerFormDialogProps) {
  const stored = useRead(call.customers.loadCustomerForm, customerId);
  return stored && <CustomerFields stored={stored} prefill={prefill} />;
}

const neededRight = 'butuh hak "Lihat kontak pelanggan"';

function CustomerFields({ stored, prefill }: { stored: CustomerForm; prefill: string }) {
  const { customer, customerGroup, offersPriceGroup, creditLimit, priceGroups, keepsDebts } = stored;
  const close = useClose<string>();
  const start = customer ?? { ...newCustomerFromSearch(prefill), email: '', address: '', notes: '', birthDate: '' };
  const isMasked = customer?.contactsMasked === true;
  const form = useForm(
    {
      name: start.name,
      phone: start.phone ?? '',
      email: start.email ?? '',
      address: start.address ?? '',
      notes: start.notes ?? '',
      birthDate: start.birthDate ?? '',
      customerGroup,
      creditLimit: amountFieldText(creditLimit),
    },
    async (values) => {
      const input = {
        ...values,
        creditLimit: keepsDebts ? amountFromField(values.creditLimit) : undefined,
        // Nobody saves what they can't see.
        ...(isMasked && { email: undefined, birthDate: undefined }),
      };
      if (customer) await call.customers.updateCustomer(customer.id, input);
      close(customer?.id ?? (await call.customers.createCustomer(input)));
    },
    customer
      ? { draft: `customer-${customer.id}` }
      : { draft: 'customer-new', about: ({ name, phone }) => name || phone },
  );
  const { values } = form;
  const phoneOwner = useRead(call.customers.findCustomerWithSamePhone, isMasked ? null : values.phone, customer?.id);
  const typedGroup = values.customerGroup.toUpperCase();
  const offeredGroups = priceGroups.filter((group) => group.includes(typedGroup) && group !== typedGroup).slice(0, 6);

  return (
    <FormDialog
      form={form}
      title={customer ? 'Ubah pelanggan' : 'Pelanggan baru'}
      submitLabel="Simpan"
      submitId="customer-save"
      isReady={!phoneOwner}
    >
      <TextField
        label="Nama"
        autoFocus={start.name === ''}
        {...form.field('name')}
        slotProps={{ htmlInput: { autoCapitalize: 'words', 'data-testid': 'customer-name' } }}
      />
      <TextField
        label="No. HP / WhatsApp (opsional)"
        type="tel"
        disabled={isMasked}
        {...form.field('phone', isMasked ? `Disamarkan — ${neededRight}` : undefined)}
        slotProps={{ htmlInput: { 'data-testid': 'customer-phone' } }}
      />
      {phoneOwner && (
        <PhoneTaken
          owner={phoneOwner}
          action={customer ? undefined : { label: 'Buka pelanggan ini', run: () => close(phoneOwner.id) }}
        />
      )}
      <TextField
        label="E-mail (opsional)"
        type="email"
        disabled={isMasked}
        {...form.field('email')}
        slotProps={{ htmlInput: { 'data-testid': 'customer-email' } }}
      />
      <TextField label="Alamat (opsional)" multiline maxRows={4} disabled={isMasked} {...form.field('address')} />
      <TextField label="Catatan (opsional)" multiline maxRows={4} {...form.field('notes')} />
      {offersPriceGroup && (
        <TextField
          label="Grup harga (opsional)"
          placeholder="mis. GROSIR"
          {...form.field('customerGroup', 'Pelanggan grup ini mendapat harga grupnya')}
          onChange={({ target }) => {
            writeCapitals(target);
            form.change({ customerGroup: target.value });
          }}
          slotProps={{ htmlInput: { autoCapitalize: 'characters', 'data-testid': 'customer-group' } }}
        />
      )}
      {offersPriceGroup && offeredGroups.length > 0 && (
        <ChipRow>
          {offeredGroups.map((group) => (
            <ChoiceChip
              key={group}
              label={group}
              selected={false}
              onClick={() => form.change({ customerGroup: group })}
            />
          ))}
        </ChipRow>
      )}
      {keepsDebts && (
        <MoneyField
          label="Limit piutang (0 = tanpa batas)"
          {...form.field('creditLimit', 'Hanya pengingat: kasir tetap bisa melewatinya.')}
        />
      )}
      <BirthDateField
        value={values.birthDate}
        isMasked={isMasked}
        isHidden={customer?.birthDateHidden === true}
        onChange={(birthDate) => form.change({ birthDate })}
        {...form.mark('birthDate')}
      />
      {!customer && (
        <Typography variant="body2" color="textSecondary" data-testid="customer-privacy-note">
          Data pelanggan (nama, no. HP, e-mail) disimpan oleh toko dan Kovani untuk riwayat transaksi. Pelanggan bisa
          minta datanya dihapus.
        </Typography>
      )}
    </FormDialog>
  );
}

interface BirthDateFieldProps {
  value: string;
  isMasked: boolean;
  /** There is a date that this user may not see. */
  isHidden: boolean;
  onChange: (birthDate: string) => void;
  error: boolean;
  helperText?: string;
}

/** A calendar that opens at today is a long way from anybody's birth, so the date has a dialog of its own. */
function BirthDateField({ value, isMasked, isHidden, onChange, error, helperText }: BirthDateFieldProps) {
  const { pickBirthDate } = useDatePicker();
  const pick = async () => {
    const chosen = isMasked ? undefined : await pickBirthDate(value);
    if (chosen) onChange(chosen);
  };
  return (
    <TextField
      label="Tanggal lahir (opsional)"
      disabled={isMasked}
      value={isHidden ? '•••' : value && birthDateText(value)}
      onClick={pick}
      error={error}
      helperText={isMasked ? `Disamarkan, ${neededRight}` : helperText}
      slotProps={{
        htmlInput: { readOnly: true, 'data-testid': 'customer-birth' },
        input: {
          startAdornment: (
            <InputAdornment position="start">
              <Cake />
            </InputAdornment>
          ),
          endAdornment: value && !isMasked && (
            <IconButton
              edge="end"
              aria-label="Hapus tanggal lahir"
              data-testid="customer-birth-clear"
              onClick={(event) => {
                event.stopPropagation();
                onChange('');
              }}
            >
              <Clear />
            </IconButton>
          ),
        },
      }}
    />
  );
}
