import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { WhoseDrawer } from '../../cash/screens/whose-drawer.tsx';
import { amountFieldText, amountFromField, formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { MoneyField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { StaffCommission } from '../staff-commission.ts';

interface CommissionPayDialogProps {
  staffUserId: string;
  staffName: string;
  commission: StaffCommission;
}

/** Closes with the id of the payout. */
export function CommissionPayDialog({ staffUserId, staffName, commission }: CommissionPayDialogProps) {
  const { periodFrom, periodTo } = commission;
  // Other phones may sell or pay until the last moment.
  const period = { start: new Date(periodFrom), end: new Date(periodTo), preset: null };
  const { due, accounts } =
    useRead(call.commissions.loadStaffCommission, { staffUserId, period, limit: 0 }) ?? commission;
  const close = useClose<string>();
  const account = accounts.find(({ isDefault }) => isDefault) ?? accounts[0];
  const form = useForm(
    { accountId: account?.id ?? '', amount: amountFieldText(due), note: '', drawerId: null as string | null },
    async ({ amount, ...typed }) => {
      const payment = { ...typed, staffUserId, periodFrom, periodTo, due, amount: amountFromField(amount) };
      close((await call.commissions.payCommission(payment)).payoutId);
    },
    { savedText: 'Komisi dibayar' },
  );
  const { accountId, amount } = form.values;
  return (
    <FormDialog
      form={form}
      title={`Bayar komisi ${staffName}`}
      submitLabel="Bayar"
      submitId="payout-save"
      isReady={accountId !== '' && amountFromField(amount) > 0}
    >
      <Typography>Komisi dihitung: {formatRupiah(due)}</Typography>
      <SelectField id="payout-account" label="Dibayar dari" options={accounts} {...form.choice('accountId')} />
      <WhoseDrawer accountId={accountId} taken={amountFromField(amount)} {...form.choice('drawerId')} />
      <MoneyField data-testid="payout-amount" label="Nominal dibayar" {...form.field('amount')} />
      <TextField label="Catatan (boleh kosong)" {...form.field('note')} />
      <Typography variant="body2" color="textSecondary">
        Dicatat sebagai pengeluaran "Komisi". Bila salah, pembayaran bisa dibatalkan dan uang kembali ke akun.
      </Typography>
    </FormDialog>
  );
}
