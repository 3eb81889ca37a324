import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import type { CashAccountOption } from '../../cash/cash-accounts.ts';
import { WhoseDrawer } from '../../cash/screens/whose-drawer.tsx';
import { amountFromField, formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { DateTimeField } from '../../screen_pieces/date-time-field.tsx';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { MoneyField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { accountWithBalance } from '../account-text.ts';
import { usePaidAt } from './use-paid-at.tsx';

export interface TransferDialogProps {
  accounts: readonly CashAccountOption[];
  /** From where money is mostly brought to the bank. */
  drawerAccountId?: string;
}

export function TransferDialog({ accounts, drawerAccountId = '' }: TransferDialogProps) {
  const close = useClose();
  const { showMessage } = useFeedback();
  const bank = accounts.find(({ type }) => type === 'BANK');
  const paidAt = usePaidAt();
  const start = { fromAccountId: drawerAccountId, toAccountId: bank?.id ?? '', amount: '', note: '', at: paidAt.now };
  const unasked: Record<'fromDrawerId' | 'toDrawerId', string | null> = { fromDrawerId: null, toDrawerId: null };
  /** Only of cash in a drawer it matters when it was taken: somebody may have counted that by now. */
  const isDrawer = (accountId: string) => accounts.some(({ id, type }) => id === accountId && type === 'CASH_DRAWER');
  const transfer = async (typed: typeof start & typeof unasked) => {
    const amount = amountFromField(typed.amount);
    const taken = { accountId: typed.fromAccountId, drawerId: typed.fromDrawerId, amount };
    const at = isDrawer(typed.fromAccountId) ? await paidAt.timeOf(typed.at, taken) : undefined;
    await call.finance.transferBetweenAccounts({ ...typed, amount, at });
    close();
    showMessage(`Transfer ${formatRupiah(amount)} tercatat`);
  };
  const form = useForm({ ...start, ...unasked }, transfer, {
    check: (typed) => ({ at: isDrawer(typed.fromAccountId) ? paidAt.problemOf(typed.at) : undefined }),
  });
  const { fromAccountId, toAccountId, amount } = form.values;
  /** A refusal doesn't tell on which side it asks for the drawer: that is where none is chosen. */
  const drawer = (side: keyof typeof unasked) => ({
    ...form.choice(side),
    ...form.mark('drawerId'),
    onChange: (drawerId: string | null) => {
      form.change({ [side]: drawerId });
      form.unmark(['drawerId']);
    },
  });
  return (
    <FormDialog form={form} title="Transfer antar akun" submitLabel="Transfer" isReady={toAccountId !== ''}>
      <SelectField label="Dari akun" options={accounts.map(accountWithBalance)} {...form.choice('fromAccountId')} />
      <WhoseDrawer accountId={fromAccountId} taken={amountFromField(amount)} {...drawer('fromDrawerId')} />
      <SelectField label="Ke akun" options={accounts} {...form.choice('toAccountId')} />
      <WhoseDrawer accountId={toAccountId} {...drawer('toDrawerId')} />
      <MoneyField label="Nominal" {...form.field('amount')} />
      {isDrawer(fromAccountId) && <DateTimeField label="Diambil pada" {...paidAt.range} {...form.field('at')} />}
      <TextField label="Catatan (opsional)" {...form.field('note')} />
    </FormDialog>
  );
}
