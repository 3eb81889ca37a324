import Chat from '@mui/icons-material/ChatOutlined';
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogContentText from '@mui/material/DialogContentText';
import DialogTitle from '@mui/material/DialogTitle';
import { useClose } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { useNoNumberText } from '../../screen_pieces/contact-buttons.tsx';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useLinks } from '../../screen_pieces/use-links.ts';
import type { ArrivalMessage } from '../parts/parts-arrival.ts';

interface PartArrivedDialogProps {
  orderId: string;
  lineId: string;
  message: ArrivalMessage;
}

/** The customer has been waiting for this. */
export function PartArrivedDialog({ orderId, lineId, message: { text, phone } }: PartArrivedDialogProps) {
  const close = useClose();
  const { showMessage } = useFeedback();
  const { openWhatsAppChat } = useLinks();
  const noNumber = useNoNumberText();
  const tell = useAction(async (number: string) => {
    if (await call.workshop.queuePartArrivedNotice(orderId, lineId)) {
      showMessage('Kabar part datang dikirim otomatis lewat WhatsApp');
    } else await openWhatsAppChat(number, text);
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
