import Print from '@mui/icons-material/PrintOutlined';
import Share from '@mui/icons-material/ShareOutlined';
import Button from '@mui/material/Button';
import { call } from '../../core/screens/call.ts';
import { useCanPrint, usePrintOrShare } from '../../printing/screens/use-print-or-share.ts';

/** The buttons with which a customer gets the receipt of a sale just made; they fit into `DialogActions`. */
export function ReceiptActions({ saleId }: { saleId: string }) {
  const canPrint = useCanPrint();
  const receipt = usePrintOrShare(() => call.sales.loadSaleReceipt(saleId));
  if (canPrint === undefined) return null;
  return (
    <>
      {canPrint && (
        <Button startIcon={<Share />} disabled={receipt.busy} onClick={() => receipt.share()}>
          Bagikan
        </Button>
      )}
      <Button
        data-testid="receipt-print"
        startIcon={canPrint ? <Print /> : <Share />}
        loading={receipt.busy}
        loadingPosition="start"
        onClick={() => receipt.run()}
      >
        {canPrint ? 'Cetak struk' : 'Bagikan struk'}
      </Button>
    </>
  );
}
