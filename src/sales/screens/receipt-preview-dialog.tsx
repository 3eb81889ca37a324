/*
 * Shows the text of a receipt preview in a dialog, below an optional note, with one button to
 * close it.
 */
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { useRead } from '../../screen_pieces/use-read.ts';

/** Shows the store's receipt as its printer sets it. */
export function ReceiptPreviewDialog({ title, note }: { title: string; note?: string | undefined }) {
  const close = useClose();
  // No sale id is passed, as the preview belongs to no particular sale. The title and the close
  // button do not wait for this read.
  const receipt = useRead(call.sales.loadReceiptPreview);
  // The pre element keeps spaces and line breaks, and long lines scroll sideways: wrapping them
  // would break the columns of the receipt.
  return (
    <>
      <DialogTitle>{title}</DialogTitle>
      <DialogContent>
        {note && <Typography sx={{ mb: 2 }}>{note}</Typography>}
        <Typography
          component="pre"
          data-testid="invite-preview-text"
          sx={{ m: 0, overflowX: 'auto', fontFamily: 'monospace', fontSize: 12 }}
        >
          {receipt}
        </Typography>
      </DialogContent>
      <DialogActions>
        <Button onClick={() => close()}>Tutup</Button>
      </DialogActions>
    </>
  );
}
