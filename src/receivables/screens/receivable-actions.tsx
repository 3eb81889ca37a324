import Chat from '@mui/icons-material/ChatOutlined';
import Note from '@mui/icons-material/EditNoteOutlined';
import Pay from '@mui/icons-material/PaymentsOutlined';
import Share from '@mui/icons-material/ShareOutlined';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { useMay } from '../../screen_pieces/session.tsx';
import type { ReceivableDetail } from '../receivable-detail.ts';
import { ReceivableNoteDialog } from './receivable-note-dialog.tsx';
import { ReceivablePaymentDialog } from './receivable-payment-dialog.tsx';
import { useDebtMessage } from './use-debt-message.tsx';

/** What can be done about a debt that is still open. */
export function ReceivableActions({ detail }: { detail: ReceivableDetail }) {
  const { receivable, mayReach, debtBook } = detail;
  const { id, customerId } = receivable;
  const { showDialog } = useNavigator();
  const remind = useDebtMessage(async (inQuietHours) => {
    const { message, phone } = await call.receivables.prepareReceivableReminder(id, inQuietHours);
    return { text: message, phone };
  });
  const shareLink = useDebtMessage(async () => {
    const { text, whatsAppNumber } = await call.receivables.shareCustomerDebtLink(customerId);
    return { text, phone: whatsAppNumber };
  });
  if (!useMay('finance.manage')) {
    return (
      <Typography variant="body2" color="textSecondary">
        Pembayaran piutang dicatat oleh pemilik atau admin.
      </Typography>
    );
  }
  return (
    <>
      <Button
        variant="contained"
        fullWidth
        startIcon={<Pay />}
        data-testid="receivable-pay"
        onClick={() => showDialog(<ReceivablePaymentDialog {...detail} />)}
      >
        Terima pembayaran
      </Button>
      <Stack direction="row" useFlexGap sx={{ mt: 1, gap: 1, flexWrap: 'wrap', '& > *': { flex: '1 1 14rem' } }}>
        {mayReach && (
          <Button
            variant="outlined"
            startIcon={<Chat />}
            disabled={remind.busy || Boolean(debtBook?.remindStoppedAt)}
            data-testid="receivable-remind"
            onClick={() => remind.run()}
          >
            Ingatkan lewat WhatsApp
          </Button>
        )}
        {debtBook?.hasLink && (
          <Button
            variant="outlined"
            startIcon={<Share />}
            disabled={shareLink.busy}
            data-testid="receivable-share-link"
            onClick={() => shareLink.run()}
          >
            Bagikan tautan rincian
          </Button>
        )}
        <Button
          variant="outlined"
          startIcon={<Note />}
          data-testid="receivable-add-note"
          onClick={() => showDialog(<ReceivableNoteDialog receivableId={id} />)}
        >
          Tambah catatan
        </Button>
      </Stack>
      {debtBook && (
        <Typography variant="body2" color="textSecondary" data-testid="receivable-from-book" sx={{ mt: 1 }}>
          Dari Kovani Zire Rizur: pengingat paling banyak sekali per 24 jam, tidak pada jam 21:00 sampai 07:00.
        </Typography>
      )}
    </>
  );
}
