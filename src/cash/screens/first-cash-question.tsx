import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import CardActions from '@mui/material/CardActions';
import CardContent from '@mui/material/CardContent';
import Typography from '@mui/material/Typography';
import { amountFieldText, amountFromField } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { MoneyField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { SaveButton } from '../../screen_pieces/save-button.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useForm } from '../../screen_pieces/use-form.ts';

interface FirstCashProps {
  /** What the app takes to lie there. */
  expected: number;
  /** Whether cash has come in since. */
  hasBegun: boolean;
}

/** Who is asked for what lies there now, after some sales, counts all of it. */
const questionText = ({ hasBegun }: FirstCashProps): string =>
  hasBegun ? 'Berapa uang di laci sebelum penjualan pertama?' : 'Ada uang kembalian di laci sekarang?';

/** What lies in a drawer that the app begins to keep: it asks that once. */
function useFirstCash({ expected, hasBegun }: FirstCashProps) {
  const form = useForm(
    { amount: amountFieldText(expected) },
    ({ amount }) => call.cash.answerFirstCashQuestion(amountFromField(amount)),
    { savedText: 'Uang awal laci disimpan' },
  );
  const skip = useAction(() => call.cash.answerFirstCashQuestion(null));
  const isBusy = form.busy || skip.busy;
  return {
    form,
    isBusy,
    isReady: form.values.amount !== '' && !skip.busy,
    skipButton: (
      <Button disabled={isBusy} onClick={() => skip.run()}>
        Lewati
      </Button>
    ),
    field: (
      <MoneyField
        label={hasBegun ? 'Uang di laci sebelum transaksi hari ini' : 'Uang di laci'}
        {...form.field('amount', 'Ini menjadi uang awal laci.')}
      />
    ),
  };
}

export function FirstCashCard(props: FirstCashProps) {
  const { form, isReady, skipButton, field } = useFirstCash(props);
  return (
    <Card>
      <CardContent ref={form.ref}>
        <Typography sx={{ fontWeight: 600, mb: 2 }}>{questionText(props)}</Typography>
        {field}
      </CardContent>
      <CardActions sx={{ justifyContent: 'flex-end' }}>
        {skipButton}
        <SaveButton busy={form.busy} disabled={!isReady} onClick={() => form.submit()}>
          Simpan
        </SaveButton>
      </CardActions>
    </Card>
  );
}

/** The same before a first count, which would call that money a surplus. */
export function FirstCashDialog(props: FirstCashProps) {
  const { form, isReady, skipButton, field } = useFirstCash(props);
  return (
    <FormDialog
      form={form}
      title={questionText(props)}
      submitLabel="Lanjut hitung"
      isReady={isReady}
      otherActions={skipButton}
    >
      {field}
    </FormDialog>
  );
}
