import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { useState } from 'react';
import { amountFromField } from '../../core/formats.ts';
import { appIdentity } from '../../core/identity.ts';
import { call } from '../../core/screens/call.ts';
import { MoneyField } from '../../core/screens/fields.tsx';
import { FormDialog } from '../../core/screens/form-dialog.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import type { MoneyDirection } from '../account-transactions.ts';

const words: Record<MoneyDirection, { title: string; example: string }> = {
  IN: { title: 'Kas masuk', example: 'mis. tambah uang kecil' },
  OUT: { title: 'Kas keluar', example: appIdentity.expenseExample },
};

/** Puts money into the drawer by hand, or takes some out. */
export function CashMoveDialog({ direction }: { direction: MoneyDirection }) {
  const close = useClose();
  const [amount, setAmount] = useState('');
  const [reason, setReason] = useState('');
  const save = useAction(async () => {
    await call.cash.recordDrawerCash(direction, amountFromField(amount), reason);
    close();
  });
  const { title, example } = words[direction];
  return (
    <FormDialog title={title} submitLabel="Simpan" busy={save.busy} onSubmit={save.run}>
      <MoneyField autoFocus label="Nominal" value={amount} onChange={(event) => setAmount(event.target.value)} />
      <TextField
        label="Keterangan"
        placeholder={example}
        value={reason}
        onChange={(event) => setReason(event.target.value)}
      />
    </FormDialog>
  );
}
