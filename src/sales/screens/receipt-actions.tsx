import Print from '@mui/icons-material/PrintOutlined';
import Share from '@mui/icons-material/ShareOutlined';
import Button from '@mui/material/Button';
import type { ReadyDocument } from '../../printing/ready-document.ts';
import { useCanPrint, usePrintOrShare } from '../../printing/screens/use-print-or-share.ts';
import { call } from '../../screen_pieces/call.ts';

interface ReceiptActionsProps {
  saleId: string;
  /** What the customer gets to keep in place of the receipt, where there is something that says more. */
  loadShared?: () => Promise<ReadyDocument>;
}

/** The buttons with which a customer gets the receipt of a sale just made; they fit into `DialogActions`. */
export function ReceiptActions({ saleId, loadShared }: ReceiptActionsProps) {
  const canPrint = useCanPrint();
  const loadReceipt = () => call.sales.loadSaleReceipt(saleId);
  const receipt = usePrintOrShare(loadReceipt);
  const shared = usePrintOrShare(loadShared ?? loadReceipt);
  if (canPrint === undefined) return null;
  return (
    <>
      {canPrint && (
        <Button startIcon={<Share />} disabled={shared.busy} onClick={() => shared.share()}>
          Bagikan
        </Button>
      )}
      <Button
        data-testid="receipt-print"
        startIcon={canPrint ? <Print /> : <Share />}
        loading={receipt.busy || shared.busy}
        loadingPosition="start"
        onClick={() => (canPrint ? receipt.run() : shared.share())}
      >
        {canPrint ? 'Cetak struk' : 'Bagikan struk'}
      </Button>
    </>
  );
}
