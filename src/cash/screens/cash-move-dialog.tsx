import Button from '@mui/material/Button';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { amountFromField } from '../../core/formats.ts';
import { ExpenseFormScreen } from '../../finance/screens/expense-form-screen.tsx';
import { call } from '../../screen_pieces/call.ts';
import { MoneyField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useMay, useMayCall } from '../../screen_pieces/session.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { MoneyDirection } from '../account-transactions.ts';

const words: Record<MoneyDirection, { title: string; example: string }> = {
  IN: { title: 'Kas masuk', example: 'mis. tambah uang kecil' },
  OUT: { title: 'Kas keluar', example: 'mis. tukar uang kecil' },
};

/** Puts money into the drawer by hand, or takes some out. */
export function CashMoveDialog({ direction }: { direction: MoneyDirection }) {
  const close = useClose();
  const form = useForm({ amount: '', reason: '' }, async ({ amount, reason }) => {
    await call.cash.recordDrawerCash(direction, amountFromField(amount), reason);
    close();
  });
  const { title, example } = words[direction];
  const modulesOff = useRead(call.app.loadRootState)?.modulesOff;
  const isOn = (module: string) => modulesOff?.includes(module) === false;
  const isOut = direction === 'OUT';
  return (
    <FormDialog form={form} title={title} submitLabel="Simpan">
      {isOn('finance') &&
        (isOut ? <ExpenseHint /> : <Typography>Bayar piutang dicatat pemilik di Piutang.</Typography>)}
      {isOut && isOn('purchasing') && <Typography>Sudah lunas di Terima barang? Jangan dicatat lagi.</Typography>}
      <MoneyField autoFocus label="Nominal" {...form.field('amount')} />
      <TextField label="Keterangan" placeholder={example} {...form.field('reason')} />
    </FormDialog>
  );
}

/** What is easily taken for it, and has a form of its own. */
function ExpenseHint() {
  const isOwners = useMay('finance.manage');
  const notHere = isOwners ? 'Biaya usaha, kasbon staf, dan uang pribadi' : 'Biaya usaha dan kasbon staf';
  const mayCall = useMayCall();
  const close = useClose();
  const { push } = useNavigator();
  const openForm = () => {
    close();
    void push(<ExpenseFormScreen />);
  };
  return (
    <div>
      <Typography>{notHere} dicatat di Pengeluaran.</Typography>
      {mayCall(call.finance.loadExpenseForm) && <Button onClick={openForm}>Catat pengeluaran</Button>}
    </div>
  );
}
