import Typography from '@mui/material/Typography';
import { LargeAmountRow } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { DoneSheet } from '../../screen_pieces/done-sheet.tsx';
import type { MoneyOut } from '../money-of-void.ts';

/** Tells the cashier what to hand back, while the customer is still there. */
export const VoidDoneSheet = ({ money }: { money: readonly MoneyOut[] }) => (
  <DoneSheet title="Transaksi dibatalkan">
    {money.length === 0 && <Typography>Tidak ada uang yang dikembalikan.</Typography>}
    <MoneyOutRows money={money} />
  </DoneSheet>
);

export const MoneyOutRows = ({ money }: { money: readonly MoneyOut[] }) =>
  money.map(({ label, amount }) => <LargeAmountRow key={label} label={label} value={formatRupiah(amount)} />);
