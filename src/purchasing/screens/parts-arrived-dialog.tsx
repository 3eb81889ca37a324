import Chat from '@mui/icons-material/ChatOutlined';
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { useNoNumberText } from '../../screen_pieces/contact-buttons.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useLinks } from '../../screen_pieces/use-links.ts';
import type { PartsArrivedNotice } from '../goods-arrival.ts';

/** Names the customers whose parts have come, to be told one after the other. */
export function PartsArrivedDialog({ notices }: { notices: readonly PartsArrivedNotice[] }) {
  const close = useClose();
  return (
    <>
      <DialogTitle>Part sudah datang</DialogTitle>
      <DialogContent data-testid="parts-arrived-dialog">
        <Stack sx={{ gap: 2 }}>
          {notices.map((notice) => (
            <ArrivedParts key={notice.orderNumber} notice={notice} />
          ))}
        </Stack>
      </DialogContent>
      <DialogActions>
        <Button variant="contained" data-testid="parts-arrived-ok" onClick={() => close()}>
          Tutup
        </Button>
      </DialogActions>
    </>
  );
}

function ArrivedParts({ notice }: { notice: PartsArrivedNotice }) {
  const { orderNumber, parts, customerPhone, message, untoldOrderId } = notice;
  const { openWhatsAppChat } = useLinks();
  const noNumber = useNoNumberText();
  const tell = useAction(async (phone: string) => {
    if (untoldOrderId) await call.serviceOrders.noteCustomerTold(untoldOrderId);
    await openWhatsAppChat(phone, message);
  });
  return (
    <div>
      <Typography sx={{ fontWeight: 600 }}>
        Part untuk {orderNumber} sudah datang: {parts.join(', ')}
      </Typography>
      {customerPhone === null ? (
        <Typography>{noNumber}</Typography>
      ) : (
        <Button
          startIcon={<Chat />}
          data-testid={`parts-arrived-wa-${orderNumber}`}
          onClick={() => tell.run(customerPhone)}
        >
          Kirim WA ke pelanggan
        </Button>
      )}
    </div>
  );
}
