import { useNavigator } from 'kovani_mobile_ui';
import { AppError } from '../../core/errors.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useOrderNotices } from './use-order-notices.tsx';

/**
 * Whether work of which somebody hears when everything else is done is done, too. Who gives no answer has changed their mind
 * about what they wanted to do.
 */
export function useIsWorkDone(): (work: readonly string[]) => Promise<boolean> {
  const { showDialog } = useNavigator();
  return async (work) => {
    if (work.length === 0) return true;
    const isToDo = await showDialog<boolean>(
      <ConfirmDialog
        title="Masih perlu dikerjakan?"
        text={`${work.join('\n')}\n\nKendaraan ini sudah siap diambil.`}
        cancelLabel="Sudah beres"
        confirmLabel="Ya, kerjakan dulu"
        ids={{ text: 'new-work', confirm: 'new-work-to-do', cancel: 'new-work-done' }}
      />,
    );
    if (isToDo === undefined) throw new AppError('CANCELLED', 'Dibatalkan');
    return !isToDo;
  };
}

/** Before a vehicle that stands ready leaves, or its owner is told to come: false when it goes back to work, for what was added or agreed to since. */
export function useNewWorkCheck(): (orderId: string) => Promise<boolean> {
  const isWorkDone = useIsWorkDone();
  const { changeStatusAndNotify } = useOrderNotices();
  return async (orderId) => {
    const work = await call.serviceOrders.loadNewWork(orderId);
    const isDone = await isWorkDone(work.map(({ description }) => description));
    if (!isDone) await changeStatusAndNotify(orderId, 'IN_PROGRESS');
    else if (work.length > 0) {
      const ids = work.map(({ id }) => id);
      await call.serviceOrders.noteWorkDone(orderId, ids);
    }
    return isDone;
  };
}
