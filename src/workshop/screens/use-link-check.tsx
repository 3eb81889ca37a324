import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogContentText from '@mui/material/DialogContentText';
import DialogTitle from '@mui/material/DialogTitle';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { AppError } from '../../core/errors.ts';
import { call } from '../../screen_pieces/call.ts';
import type { LinkStatus } from '../../service_orders/link-status.ts';

interface LinkQuestion {
  title: string;
  /** What can be done instead of waiting for the server. */
  otherWay: string;
}

/**
 * Before a customer gets a link to an order: gives whether it leads somewhere. While the server can't be told of the
 * order, the user decides; undefined when they have changed their mind.
 */
export function useLinkCheck({ title, otherWay }: LinkQuestion) {
  const { showDialog } = useNavigator();
  return async (check: () => Promise<LinkStatus>): Promise<boolean | undefined> => {
    const { hasLink, message } = await check();
    if (message === null) return hasLink;
    const chosen = await showDialog<'sync' | 'other'>(
      <NotOnServerDialog title={title} message={message} otherWay={otherWay} />,
    );
    if (chosen !== 'sync') return chosen && false;
    const again = await check();
    if (again.message !== null) throw new AppError('OFFLINE', again.message);
    return again.hasLink;
  };
}

/** For messages that tell where the order can be followed. They are worth sending before the page is there, too. */
export function useTrackLinkCheck(orderId: string) {
  const checkLink = useLinkCheck({ title: 'Order belum di server', otherWay: 'Tetap kirim' });
  return () => checkLink(() => call.serviceOrders.trackLinkStatus(orderId));
}

function NotOnServerDialog({ title, message, otherWay }: LinkQuestion & { message: string }) {
  const close = useClose<'sync' | 'other'>();
  return (
    <>
      <DialogTitle>{title}</DialogTitle>
      <DialogContent>
        <DialogContentText>{message}</DialogContentText>
      </DialogContent>
      <DialogActions>
        <Button data-testid="estimate-plain" onClick={() => close('other')}>
          {otherWay}
        </Button>
        <Button variant="contained" data-testid="estimate-sync" onClick={() => close('sync')}>
          Sinkron sekarang
        </Button>
      </DialogActions>
    </>
  );
}
