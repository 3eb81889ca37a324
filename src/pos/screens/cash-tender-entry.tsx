/*
 * Lets the cashier pick how a known sum is paid and, for cash, type what was received. Method and
 * text both belong to the parent: this component only shows them and reports changes, and the
 * quick amounts go back through the same text callback as typing. For cash the text is compared
 * with the sum due to show change or a shortfall; the other methods show a reminder to check that
 * the money has arrived.
 */
import Alert from '@mui/material/Alert';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { LargeAmountRow } from 'kovani_mobile_ui';
import { amountFieldText, amountFromField, formatRupiah } from '../../core/formats.ts';
import { MoneyField } from '../../core/screens/fields.tsx';
import { ToggleChoice } from '../../core/screens/toggle-choice.tsx';
import { QuickCash } from './quick-cash.tsx';

/**
 * TenderMethod is derived from these keys, so a method added here widens the type and lands in the
 * branch without a cash field.
 */
const methods = { CASH: 'Tunai', TRANSFER: 'Transfer', QRIS_STATIC: 'QRIS' } as const;

type TenderMethod = keyof typeof methods;

interface CashTenderEntryProps {
  due: number;
  method: TenderMethod;
  /** The text of the field for the cash received. */
  received: string;
  onMethodChanged: (method: TenderMethod) => void;
  onReceivedChanged: (text: string) => void;
}

/** Takes one payment of a known amount. */
export function CashTenderEntry({ due, method, received, onMethodChanged, onReceivedChanged }: CashTenderEntryProps) {
  // Read from the text on each render, so it cannot drift from the field. With 85.000 due, 100.000
  // shows change of 15.000 and 50.000 a shortfall of 35.000; an exact amount shows neither, nor
  // does 0.
  const amount = amountFromField(received);
  return (
    <Stack sx={{ gap: 1.5 }}>
      <ToggleChoice options={methods} value={method} onChange={onMethodChanged} />
      {method === 'CASH' ? (
        <>
          <MoneyField
            label="Uang diterima"
            helperText={`Kosong = uang pas (${formatRupiah(due)})`}
            value={received}
            onChange={(event) => onReceivedChanged(event.target.value)}
          />
          <QuickCash due={due} onChosen={(chosen) => onReceivedChanged(amountFieldText(chosen))} />
          {amount > due && (
            <Alert severity="success" icon={false} slotProps={{ message: { sx: { flexGrow: 1 } } }}>
              <LargeAmountRow id="kembalian" label="Kembalian" value={formatRupiah(amount - due)} />
            </Alert>
          )}
          {amount > 0 && amount < due && (
            <Typography color="error">Uang kurang {formatRupiah(due - amount)}</Typography>
          )}
        </>
      ) : (
        <Typography>
          Nominal {formatRupiah(due)} — pastikan uang sudah masuk (cek mutasi rekening / notifikasi QRIS).
        </Typography>
      )}
    </Stack>
  );
}
