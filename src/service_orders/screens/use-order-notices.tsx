import Chat from '@mui/icons-material/ChatOutlined';
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogContentText from '@mui/material/DialogContentText';
import DialogTitle from '@mui/material/DialogTitle';
import { useClose, useClosed, useNavigator } from 'kovani_mobile_ui';
import { hasCode } from '../../core/errors.ts';
import { type OrderStatus, orderStatusOnScreen } from '../../core/order-statuses.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useLinks } from '../../screen_pieces/use-links.ts';
import type { ReadyNotice, StatusChangeOutcome } from '../change-status.ts';
import { useDeliveryCheck } from './use-delivery-check.ts';

/** What people are told when an order moves on: staff of missing parts, the customer that it is ready. */
export function useOrderNotices() {
  const { showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const { openWhatsAppChat } = useLinks();
  const closed = useClosed();
  const notesDeliveries = useDeliveryCheck();
  const change = useAction(async (orderId: string, status: OrderStatus, leftUndone: readonly string[]) => {
    try {
      return await call.serviceOrders.changeServiceOrderStatus(orderId, status, null, leftUndone);
    } catch (error) {
      const wasQuicker = hasCode(error, 'INVALID_TRANSITION') && (await statusOf(orderId)) === status;
      if (!wasQuicker) throw error;
      showMessage(`Order ini sudah ${orderStatusOnScreen(status).toLowerCase()}`);
      return null;
    }
  });

  const sendOrderNotice = async ({ phone, text, queued }: ReadyNotice): Promise<void> => {
    if (queued) showMessage('Pesan WhatsApp dikirim otomatis ke pelanggan.');
    else if (phone === null) showMessage('Pelanggan tidak punya nomor HP — kabari langsung.');
    else await openWhatsAppChat(phone, text);
  };

  const tellOfParts = async (
    { status, warnings }: StatusChangeOutcome,
    wanted: OrderStatus,
    hasWaited = false,
  ): Promise<void> => {
    // Work can't begin while an ordered part is on its way.
    if (status !== wanted) showMessage('Order menunggu part. Sudah ada? Ketuk partnya, lalu "Part sudah datang".');
    if (warnings.length === 0) return;
    const mayHaveCome = hasWaited && (await notesDeliveries());
    if (!closed.aborted) await showDialog(<MissingPartsDialog warnings={warnings} mayHaveCome={mayHaveCome} />);
  };

  /**
   * Gives whether the order has moved on. It may be waiting for parts then. `hasWaited` says that it was until now,
   * `leftUndone` names the lines that aren't done when it is ready.
   */
  const changeStatusAndNotify = async (
    orderId: string,
    status: OrderStatus,
    { hasWaited = false, leftUndone = [] }: { hasWaited?: boolean; leftUndone?: readonly string[] } = {},
  ): Promise<boolean> => {
    const outcome = await change.run(orderId, status, leftUndone);
    if (!outcome) return false;
    await tellOfParts(outcome, status, hasWaited);
    const { notice } = outcome;
    if (!notice || closed.aborted) return true;
    if (notice.byCounter) showMessage('Selesai. Kasir yang mengabari pelanggan.');
    else if (notice.queued) await sendOrderNotice(notice);
    else if (await showDialog<boolean>(<TellCustomerDialog notice={notice} />)) {
      await call.serviceOrders.noteCustomerTold(orderId);
      await sendOrderNotice(notice);
    }
    return true;
  };

  return { changeStatusAndNotify, sendOrderNotice, tellOfParts };
}

/** A colleague may have moved the order on while somebody thought about it. */
const statusOf = async (orderId: string): Promise<string> => (await call.workshop.loadServiceOrder(orderId)).status;

interface MissingPartsDialogProps {
  warnings: readonly string[];
  /** They were waited for, and the user can note their delivery. */
  mayHaveCome: boolean;
}

function MissingPartsDialog({ warnings, mayHaveCome }: MissingPartsDialogProps) {
  const close = useClose();
  return (
    <>
      <DialogTitle>Stok part kurang</DialogTitle>
      <DialogContent>
        <DialogContentText data-testid="parts-warning" sx={{ whiteSpace: 'pre-line' }}>
          {warnings.join('\n')}
          {'\n\n'}
          {mayHaveCome && 'Sudah datang? Catat di Terima barang.\n\n'}
          Pekerjaan tetap bisa dimulai. Pesan part atau ubah status ke Menunggu part bila perlu.
        </DialogContentText>
      </DialogContent>
      <DialogActions>
        <Button variant="contained" onClick={() => close()}>
          Mengerti
        </Button>
      </DialogActions>
    </>
  );
}

/** Closes with true when the message is to be sent. */
function TellCustomerDialog({ notice: { phone, text } }: { notice: ReadyNotice }) {
  const close = useClose<boolean>();
  return (
    <>
      <DialogTitle>Kabari pelanggan?</DialogTitle>
      <DialogContent>
        <DialogContentText sx={{ whiteSpace: 'pre-line', overflowWrap: 'anywhere' }}>
          {phone === null ? 'Pelanggan tidak punya nomor HP.' : text}
        </DialogContentText>
      </DialogContent>
      <DialogActions>
        <Button onClick={() => close(false)}>Nanti</Button>
        {phone !== null && (
          <Button variant="contained" startIcon={<Chat />} onClick={() => close(true)}>
            Kirim WA
          </Button>
        )}
      </DialogActions>
    </>
  );
}
