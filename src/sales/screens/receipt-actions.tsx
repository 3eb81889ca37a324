import Print from '@mui/icons-material/PrintOutlined';
import Share from '@mui/icons-material/ShareOutlined';
import Button from '@mui/material/Button';
import { useEffect, useState } from 'react';
import type { ReadyDocument } from '../../printing/ready-document.ts';
import { useCanPrint, usePrintOrShare } from '../../printing/screens/use-print-or-share.ts';
import { call } from '../../screen_pieces/call.ts';

interface ReceiptActionsProps {
  saleId: string;
  /** What the customer gets to keep in place of the receipt, where there is something that says more. */
  loadShared?: () => Promise<ReadyDocument>;
  /** Ends when the receipt that prints by itself is out, or has failed: until then nobody prints a second one. */
  printing?: Promise<unknown>;
}

/** The buttons with which a customer gets the receipt of a sale just made; they fit into `DialogActions`. */
export function ReceiptActions({ saleId, loadShared, printing }: ReceiptActionsProps) {
  const canPrint = useCanPrint();
  const loadReceipt = () => call.sales.loadSaleReceipt(saleId);
  const receipt = usePrintOrShare(loadReceipt);
  const shared = usePrintOrShare(loadShared ?? loadReceipt);
  const [isPrinting, setPrinting] = useState(printing !== undefined);
  useEffect(() => void printing?.then(() => setPrinting(false)), [printing]);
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
        loading={isPrinting || receipt.busy || shared.busy}
        loadingPosition="start"
        onClick={() => (canPrint ? receipt.run() : shared.share())}
      >
        {canPrint ? 'Cetak struk' : 'Bagikan struk'}
      </Button>
    </>
  );
}
