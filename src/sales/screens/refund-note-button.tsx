/*
 * Gives one button that loads the note of a return and prints or shares it. Until it is known
 * whether the device can print, the button reads as sharing.
 */
import Print from '@mui/icons-material/PrintOutlined';
import Share from '@mui/icons-material/ShareOutlined';
import Button from '@mui/material/Button';
import { useCanPrint, usePrintOrShare } from '../../printing/screens/use-print-or-share.ts';
import { call } from '../../screen_pieces/call.ts';

interface RefundNoteButtonProps {
  refundId: string;
  /** The customer has had the note before. */
  copy?: boolean;
}

export function RefundNoteButton({ refundId, copy = false }: RefundNoteButtonProps) {
  const canPrint = useCanPrint();
  // The loader is handed over as a function, so drawing the button does not itself load the note;
  // copy is passed on with the request.
  const note = usePrintOrShare(() => call.sales.loadRefundNote(refundId, { copy }));
  return (
    <Button
      startIcon={canPrint ? <Print /> : <Share />}
      loading={note.busy}
      loadingPosition="start"
      onClick={() => note.run()}
    >
      {canPrint ? 'Cetak nota retur' : 'Bagikan nota retur'}
    </Button>
  );
}
