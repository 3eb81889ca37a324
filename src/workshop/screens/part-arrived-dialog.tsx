import Chat from '@mui/icons-material/ChatOutlined';
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogContentText from '@mui/material/DialogContentText';
import DialogTitle from '@mui/material/DialogTitle';
import { useClose } from 'kovani_mobile_ui';
import { useNoNumberText } from '../../screen_pieces/contact-buttons.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import type { ArrivalMessage } from '../parts/parts-arrival.ts';
import { useArrivalMessage } from './use-arrival-message.ts';

interface PartArrivedDialogProps {
  orderId: string;
  lineId: string;
  message: ArrivalMessage;
}

/** The customer has been waiting for this. */
export function PartArrivedDialog({ orderId, lineId, message: { text, phone } }: PartArrivedDialogProps) {
  const close = useClose();
  const sendMessage = useArrivalMessage(orderId, lineId);
  const noNumber = useNoNumberText();
  const tell = useAction(async (number: string) => {
    await sendMessage(number, text);
    close();
  });
  return (
    <>
      <DialogTitle>Part sudah datang</DialogTitle>
      <DialogContent>
        <DialogContentText data-testid="part-arrived-dialog" sx={{ whiteSpace: 'pre-line', overflowWrap: 'anywhere' }}>
          {text}
          {phone === null && `\n\n${noNumber}`}
        </DialogContentText>
      </DialogContent>
      <DialogActions>
        <Button onClick={() => close()}>Nanti</Button>
        {phone !== null && (
          <Button
            variant="contained"
            startIcon={<Chat />}
            loading={tell.busy}
            loadingPosition="start"
            data-testid="part-arrived-wa"
            onClick={() => tell.run(phone)}
          >
            Kirim WA
          </Button>
        )}
      </DialogActions>
    </>
  );
}
