import Typography from '@mui/material/Typography';
import { LargeAmountRow } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { DoneSheet } from '../../screen_pieces/done-sheet.tsx';
import type { MoneyOut } from '../money-of-void.ts';

/** What follows from a void. */
export interface VoidDone {
  money: readonly MoneyOut[];
  /** Of the service order that is unpaid again. */
  orderNumber: string | null;
}

/** Tells the cashier what to hand back, while the customer is still there. */
export const VoidDoneSheet = ({ money, orderNumber }: VoidDone) => (
  <DoneSheet title="Transaksi dibatalkan">
    {money.length === 0 && <Typography>Tidak ada uang yang dikembalikan.</Typography>}
    <MoneyOutRows money={money} />
    {orderNumber && (
      <Typography sx={{ mt: 1 }}>Order {orderNumber} jadi belum dibayar: tagih lewat order itu.</Typography>
    )}
  </DoneSheet>
);

export const MoneyOutRows = ({ money }: { money: readonly MoneyOut[] }) =>
  money.map(({ label, amount }) => <LargeAmountRow key={label} label={label} value={formatRupiah(amount)} />);
