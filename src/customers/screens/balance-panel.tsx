import Add from '@mui/icons-material/Add';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import CardContent from '@mui/material/CardContent';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { AmountRow, useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { useMay } from '../../screen_pieces/session.tsx';
import type { CustomerView } from '../customer-view.ts';
import type { TopupResult } from '../top-up/top-up.ts';
import { TopupDoneSheet } from './top-up-done-sheet.tsx';
import { TopupScreen } from './top-up-screen.tsx';

interface BalancePanelProps {
  customer: CustomerView;
  /** What isn't promised to work in progress. */
  freeCredit: number;
}

/** What a customer has paid in, and the way to pay in more. */
export function BalancePanel({ customer: { id, credit }, freeCredit }: BalancePanelProps) {
  const { push, showSheet } = useNavigator();
  const mayTopUp = useMay('sales.checkout');
  const topUp = async () => {
    const result = await push<TopupResult>(<TopupScreen customerId={id} />);
    if (result) await showSheet(<TopupDoneSheet result={result} />);
  };
  return (
    <Card>
      <CardContent>
        <Stack direction="row" sx={{ flexWrap: 'wrap', alignItems: 'center', gap: 1 }}>
          <Stack sx={{ flexGrow: 1 }}>
            <Typography color="textSecondary">Saldo pelanggan</Typography>
            <Typography variant="h5" component="p" sx={{ fontWeight: 700 }}>
              {formatRupiah(credit)}
            </Typography>
          </Stack>
          {mayTopUp && (
            <Button variant="outlined" startIcon={<Add />} data-testid="customer-topup" onClick={topUp}>
              Top up saldo
            </Button>
          )}
        </Stack>
        {credit > freeCredit && (
          <>
            <AmountRow label="DP order yang masih berjalan" value={formatRupiah(credit - freeCredit)} />
            <AmountRow label="Saldo bebas (bisa dipakai bayar)" value={formatRupiah(freeCredit)} />
          </>
        )}
      </CardContent>
    </Card>
  );
}
