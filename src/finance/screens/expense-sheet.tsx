/*
 * Shows the details of one expense from the row it is given, and lets those who may do so void it.
 * The receipt photo isn't part of the row and is fetched when somebody asks to see it. Voiding
 * goes through a second dialog, which makes the call and answers with true; the sheet then closes
 * on that answer.
 */
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { AmountRow, useClose, useNavigator } from 'kovani_mobile_ui';
import { shortDateTime } from '../../core/dates.ts';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { withWholeNumbers } from '../../screen_pieces/list-row.tsx';
import { PhotoPicture } from '../../screen_pieces/photo-picture.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useForm } from '../../screen_pieces/use-form.ts';
import type { ExpenseRow } from '../expense-list.ts';
import { expenseTitle } from '../expense-text.ts';

/** All that is known of an expense. Closes when it is voided. */
export function ExpenseSheet({ expense }: { expense: ExpenseRow }) {
  const { number, amount, at, accountName, userName, payee, note, isVoided, photoUrl } = expense;
  const close = useClose();
  const { showDialog } = useNavigator();
  // Needs both the right and an expense that isn't voided yet; otherwise the button is left out,
  // not disabled. The hook stands first on purpose of React's rules: behind the && it would be
  // skipped for a voided expense, and hooks must run in the same order on each render.
  const mayVoid = useMay('finance.manage') && !isVoided;
  // Wrapped as an action so that the button can show that it is loading. The button is drawn only
  // for an expense with a photoUrl, so the fallback in the call merely satisfies the type.
  const showReceipt = useAction(async () => {
    const photo = await call.finance.fetchExpenseReceipt(photoUrl ?? '');
    await showDialog(<PhotoPicture photo={photo} alt="Foto nota" sx={{ width: 1, objectFit: 'contain' }} />);
  });
  const askToVoid = async () => {
    // Dismissing the dialog gives no true and leaves the sheet open. After voiding it has to
    // close, because `expense` is the row as it was when the sheet opened and would still be shown
    // as valid, with the button to void it.
    if (await showDialog<boolean>(<VoidExpenseDialog expense={expense} />)) close();
  };
  return (
    <>
      <DialogTitle>
        {expenseTitle(expense)}
        <Typography color="textSecondary">{number}</Typography>
      </DialogTitle>
      <DialogContent>
        <AmountRow strong label="Nominal" value={formatRupiah(amount)} />
        <AmountRow label="Waktu" value={shortDateTime(at)} />
        <AmountRow label="Sumber akun" value={accountName} />
        {userName && <AmountRow label="Dicatat oleh" value={userName} />}
        {payee && <AmountRow label="Penerima / toko" value={payee} />}
        {note && <AmountRow label="Keterangan" value={note} />}
        {isVoided && <AmountRow label="Status" value="Dibatalkan" color="error.main" />}
      </DialogContent>
      <DialogActions>
        {mayVoid && (
          <Button color="error" data-testid="expense-void" onClick={askToVoid}>
            Batalkan
          </Button>
        )}
        {photoUrl && (
          <Button loading={showReceipt.busy} onClick={() => showReceipt.run()}>
            Lihat foto nota
          </Button>
        )}
        <Button onClick={() => close()}>Tutup</Button>
      </DialogActions>
    </>
  );
}

/** Closes with true when the expense is voided. */
function VoidExpenseDialog({ expense: { id, number } }: { expense: ExpenseRow }) {
  const close = useClose<boolean>();
  const form = useForm(
    { reason: '' },
    async ({ reason }) => {
      // The dialog answers with true after the call has succeeded. If the call throws, close is
      // not reached, so the sheet behind it doesn't take the expense for voided.
      await call.finance.voidExpense(id, reason);
      close(true);
    },
    { savedText: 'Pengeluaran dibatalkan' },
  );
  return (
    <FormDialog
      form={form}
      title={`Batalkan ${withWholeNumbers(number)}?`}
      submitLabel="Batalkan"
      cancelLabel="Kembali"
      isDangerous
    >
      <TextField autoFocus label="Alasan" {...form.field('reason')} />
    </FormDialog>
  );
}
