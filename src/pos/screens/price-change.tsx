import Alert from '@mui/material/Alert';
import AlertTitle from '@mui/material/AlertTitle';
import Button from '@mui/material/Button';
import { type ReactNode, useState } from 'react';
import { formatRupiah } from '../../core/formats.ts';
import { type Bill, billChanges } from '../bill-changes.ts';

/**
 * The bill that the customer was told. One that asks for another price takes its place when the cashier says so, or at once
 * where they have changed it themselves: `choices` is then another text. Until then a notice tells what is new.
 */
export function useAgreedBill<AnyBill extends Bill>(bill: AnyBill, choices = ''): [agreed: AnyBill, notice: ReactNode] {
  const [agreed, setAgreed] = useState({ bill, choices });
  const accept = () => setAgreed({ bill, choices });
  if (bill === agreed.bill) return [bill, null];
  if (bill.total === agreed.bill.total || choices !== agreed.choices) {
    accept();
    return [bill, null];
  }
  return [agreed.bill, <PriceChange key="price-change" from={agreed.bill} to={bill} onAccept={accept} />];
}

interface PriceChangeProps {
  from: Bill;
  to: Bill;
  onAccept: () => void;
}

/** The customer was told another price than the one that holds now: the cashier tells them before it is asked for. */
const PriceChange = ({ from, to, onAccept }: PriceChangeProps) => (
  <Alert severity="warning" icon={false} data-testid="price-change" sx={{ my: 1 }}>
    <AlertTitle>Harga baru saja berubah. Total {fromTo(from.total, to.total)}</AlertTitle>
    {billChanges(from, to).map(({ key, name, before, now }) => (
      <div key={key}>{`${name}: ${fromTo(before, now)}`}</div>
    ))}
    <Button variant="outlined" color="inherit" data-testid="price-accept" onClick={onAccept} sx={{ mt: 1 }}>
      Pakai total baru
    </Button>
  </Alert>
);

const fromTo = (before: number, now: number): string => `${formatRupiah(before)} → ${formatRupiah(now)}`;
