/*
 * Shows up to two buttons that change an outlet's state and then leave the screen. The first goes
 * to the store straight away and asks the user only if the store answers that it needs confirming.
 * The second leaves asking and changing to a dialog, which answers whether it went through. A
 * cancelled question in either path keeps the user on the form.
 */
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import { useLeave, useNavigator } from 'kovani_mobile_ui';
import { AppError } from '../../core/errors.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useSession } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import type { OutletRow } from '../outlet-list.ts';
import { ArchiveOutletDialog, RestoreOutletDialog } from './archive-outlet-dialog.tsx';

/** Below an outlet's form: closes the outlet, opens it again, or puts it away. */
export function OutletStateButtons({ outlet }: { outlet: OutletRow }) {
  const { id, name, isDevice } = outlet;
  const isActive = outlet.active === 1;
  const isArchived = outlet.archived_at !== null;
  const isOwner = useSession().systemRole === 'OWNER';
  // As the way back does: what was typed into the form above may still be wanted.
  const leave = useLeave();
  const { showDialog } = useNavigator();

  const switchActive = useAction(async () => {
    try {
      await call.store.setOutletActive(id, !isActive);
    } catch (error) {
      // Only the refusal that the user may overrule is handled here; any other error goes on to
      // useAction.
      if (!(error instanceof AppError && error.code === 'CONFIRM_REQUIRED')) throw error;
      const isSure = await showDialog<boolean>(
        <ConfirmDialog title={`Nonaktifkan ${name}?`} text={error.message} confirmLabel="Tetap nonaktifkan" />,
      );
      if (!isSure) return;
      // The third argument carries the consent just given. The state is written out as false
      // because the dialog asked about deactivating and nothing else.
      await call.store.setOutletActive(id, false, true);
    }
    leave?.();
  });
  const changeArchive = async () => {
    const Dialog = isArchived ? RestoreOutletDialog : ArchiveOutletDialog;
    // A dialog closed without success gives no true answer, so the screen stays.
    if (await showDialog<boolean>(<Dialog outlet={outlet} />)) leave?.();
  };

  return (
    <Stack sx={{ gap: 1 }}>
      {!isDevice && !isArchived && (
        <Button variant="outlined" disabled={switchActive.busy} onClick={switchActive.run}>
          {isActive ? 'Nonaktifkan cabang' : 'Aktifkan lagi'}
        </Button>
      )}
      {!isActive && isOwner && (
        <Button data-testid="branch-archive" onClick={changeArchive}>
          {isArchived ? 'Pulihkan dari arsip' : 'Arsipkan cabang (tutup permanen)'}
        </Button>
      )}
    </Stack>
  );
}
