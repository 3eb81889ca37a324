import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogContentText from '@mui/material/DialogContentText';
import DialogTitle from '@mui/material/DialogTitle';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { AppError } from '../../core/errors.ts';
import { call } from '../../core/screens/call.ts';
import { useFeedback } from '../../core/screens/feedback.tsx';
import { TextDialog } from '../../core/screens/text-dialog.tsx';
import { type Action, useAction } from '../../core/screens/use-action.ts';
import { useLinks } from '../../core/screens/use-links.ts';

/** Brings the estimate to the customer: by the store's own number, in a chat, or as a text to be read out. */
export function useEstimateSending(orderId: string): Action<[], void> {
  const { showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const { openWhatsAppChat } = useLinks();

  /** Undefined when the user has changed their mind. */
  const decideOnLink = async (): Promise<boolean | undefined> => {
    const { hasLink, message } = await call.workshop.approvalLinkStatus(orderId);
    if (message === null) return hasLink;
    const chosen = await showDialog<'sync' | 'plain'>(<NotOnServerDialog message={message} />);
    if (chosen !== 'sync') return chosen && false;
    await call.sync.syncNow();
    const again = await call.workshop.approvalLinkStatus(orderId);
    if (again.message !== null) throw new AppError('OFFLINE', again.message);
    return again.hasLink;
  };

  return useAction(async () => {
    const withLink = await decideOnLink();
    if (withLink === undefined) return;
    const { text, phone, queued } = await call.workshop.prepareEstimateSending(orderId, withLink);
    if (queued) showMessage('Estimasi & tautan persetujuan dikirim otomatis lewat WhatsApp');
    else if (phone !== null) await openWhatsAppChat(phone, text);
    else
      await showDialog(
        <TextDialog
          title="Estimasi"
          text={text}
          hint="Pelanggan tidak punya nomor HP. Sampaikan langsung atau lewat telepon, lalu tandai jawabannya."
        />,
      );
  });
}

function NotOnServerDialog({ message }: { message: string }) {
  const close = useClose<'sync' | 'plain'>();
  return (
    <>
      <DialogTitle>Estimasi belum di server</DialogTitle>
      <DialogContent>
        <DialogContentText>{message}</DialogContentText>
      </DialogContent>
      <DialogActions>
        <Button data-testid="estimate-plain" onClick={() => close('plain')}>
          Kirim tanpa tautan
        </Button>
        <Button variant="contained" data-testid="estimate-sync" onClick={() => close('sync')}>
          Sinkron sekarang
        </Button>
      </DialogActions>
    </>
  );
}
