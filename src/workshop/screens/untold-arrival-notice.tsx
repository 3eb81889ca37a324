import Chat from '@mui/icons-material/ChatOutlined';
import Alert from '@mui/material/Alert';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import { call } from '../../screen_pieces/call.ts';
import { useNoNumberText } from '../../screen_pieces/contact-buttons.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import type { UntoldArrival } from '../parts/parts-arrival.ts';
import { useArrivalMessage } from './use-arrival-message.ts';

interface UntoldArrivalNoticeProps {
  orderId: string;
  arrival: UntoldArrival;
}

/** The customer has paid for a part and gone without it, and doesn't know yet that it is here. */
export function UntoldArrivalNotice({ orderId, arrival }: UntoldArrivalNoticeProps) {
  const { lineId, parts, phone, text } = arrival;
  const sendMessage = useArrivalMessage(orderId, lineId);
  const send = useAction(sendMessage);
  const told = useAction(() => call.serviceOrders.noteCustomerTold(orderId));
  const noNumber = useNoNumberText();
  return (
    <Alert severity="warning" data-testid="order-part-came">
      Part sudah datang: {parts.join(', ')}. {phone === null ? noNumber : 'Pelanggan belum dikabari.'}
      <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', gap: 1, mt: 1 }}>
        {phone !== null && (
          <Button
            variant="contained"
            startIcon={<Chat />}
            loading={send.busy}
            loadingPosition="start"
            data-testid="order-part-wa"
            onClick={() => send.run(phone, text)}
          >
            Kirim WA
          </Button>
        )}
        <Button variant="outlined" disabled={told.busy} data-testid="order-part-told" onClick={() => told.run()}>
          Sudah dikabari
        </Button>
      </Stack>
    </Alert>
  );
}
