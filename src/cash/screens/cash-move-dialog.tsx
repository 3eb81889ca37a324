import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { amountFromField } from '../../core/formats.ts';
import { appIdentity } from '../../core/identity.ts';
import { call } from '../../screen_pieces/call.ts';
import { MoneyField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import type { MoneyDirection } from '../account-transactions.ts';

const words: Record<MoneyDirection, { title: string; example: string }> = {
  IN: { title: 'Kas masuk', example: 'mis. tambah uang kecil' },
  OUT: { title: 'Kas keluar', example: appIdentity.expenseExample },
};

/** Puts money into the drawer by hand, or takes some out. */
export function CashMoveDialog({ direction }: { direction: MoneyDirection }) {
  const close = useClose();
  const form = useForm({ amount: '', reason: '' }, async ({ amount, reason }) => {
    await call.cash.recordDrawerCash(direction, amountFromField(amount), reason);
    close();
  });
  const { title, example } = words[direction];
  return (
    <FormDialog form={form} title={title} submitLabel="Simpan">
      <MoneyField autoFocus label="Nominal" {...form.field('amount')} />
      <TextField label="Keterangan" placeholder={example} {...form.field('reason')} />
    </FormDialog>
  );
}
