import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { amountFromField } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { MoneyField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { MoneyDirection } from '../account-transactions.ts';

interface Words {
  title: string;
  example: string;
  /** What is easily taken for it, and has a screen of its own. */
  notHere: string;
}

const words: Record<MoneyDirection, Words> = {
  IN: {
    title: 'Kas masuk',
    example: 'mis. tambah uang kecil',
    notHere: 'Bayar piutang dicatat pemilik di Piutang.',
  },
  OUT: { title: 'Kas keluar', example: 'mis. tukar uang kecil', notHere: 'Biaya usaha dicatat di Pengeluaran.' },
};

/** Puts money into the drawer by hand, or takes some out. */
export function CashMoveDialog({ direction }: { direction: MoneyDirection }) {
  const close = useClose();
  const form = useForm({ amount: '', reason: '' }, async ({ amount, reason }) => {
    await call.cash.recordDrawerCash(direction, amountFromField(amount), reason);
    close();
  });
  const { title, example, notHere } = words[direction];
  const hasFinance = useRead(call.app.loadRootState)?.modulesOff.includes('finance') === false;
  return (
    <FormDialog form={form} title={title} submitLabel="Simpan">
      {hasFinance && <Typography>{notHere}</Typography>}
      <MoneyField autoFocus label="Nominal" {...form.field('amount')} />
      <TextField label="Keterangan" placeholder={example} {...form.field('reason')} />
    </FormDialog>
  );
}
