import Print from '@mui/icons-material/PrintOutlined';
import Share from '@mui/icons-material/ShareOutlined';
import Button from '@mui/material/Button';
import Typography from '@mui/material/Typography';
import { useCanPrint, usePrintOrShare } from '../../printing/screens/use-print-or-share.ts';
import { call } from '../../screen_pieces/call.ts';
import { DoneSheet } from '../../screen_pieces/done-sheet.tsx';
import type { TopupResult } from '../top-up/top-up.ts';
import { topupDoneText } from '../top-up/top-up-texts.ts';

export function TopupDoneSheet({ result }: { result: TopupResult }) {
  const canPrint = useCanPrint();
  const receipt = usePrintOrShare(() => call.customers.loadTopupReceipt(result.number));
  return (
    <DoneSheet
      title="Top up saldo"
      doneId="topup-done"
      actions={
        <Button
          startIcon={canPrint ? <Print /> : <Share />}
          loading={receipt.busy}
          loadingPosition="start"
          onClick={() => receipt.run()}
        >
          {canPrint ? 'Cetak bukti top up' : 'Bagikan bukti top up'}
        </Button>
      }
    >
      <Typography variant="h6" component="p" sx={{ whiteSpace: 'pre-line' }}>
        {topupDoneText(result)}
      </Typography>
    </DoneSheet>
  );
}
