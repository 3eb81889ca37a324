/*
 * Switches the invitation at the foot of receipts on or off and opens a sample receipt. The switch
 * saves at once through its own call and takes no part in the form around it. It keeps no state of
 * its own: what it shows is the isShown handed in, so the new position appears when the parent
 * passes the new value.
 */
import Button from '@mui/material/Button';
import Typography from '@mui/material/Typography';
import { useNavigator } from 'kovani_mobile_ui';
import { inviteSentence, onlyOwnerChangesInvite } from '../../printing/invite-texts.ts';
import { ReceiptPreviewDialog } from '../../sales/screens/receipt-preview-dialog.tsx';
import { call } from '../../screen_pieces/call.ts';
import { SwitchRow } from '../../screen_pieces/fields.tsx';
import { useSession } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';

/**
 * Used for the button and for the dialog it opens, so both carry the same words.
 */
const previewTitle = 'Lihat contoh struk';

interface InviteFooterSwitchProps {
  isShown: boolean;
  /** What stands around it was changed and not saved: the sample doesn't know it yet. */
  hasUnsavedChanges: boolean;
}

/** Whether receipts end with the invitation to use the app, and how that looks. */
export function InviteFooterSwitch({ isShown, hasUnsavedChanges }: InviteFooterSwitchProps) {
  // Asks for the role, not for a permission: a user who may manage the settings but isn't the
  // owner finds the switch disabled, with the reason below it. The sample stays open to everybody.
  const isOwner = useSession().systemRole === 'OWNER';
  const { showDialog } = useNavigator();
  // While this runs the switch is disabled, so that two quick taps can't send opposite values at
  // once.
  const change = useAction(call.printing.setInviteFooterShown);
  // Undefined leaves the note out of the dialog.
  const note = hasUnsavedChanges ? 'Perubahan yang belum disimpan belum terlihat di sini.' : undefined;
  return (
    <div>
      <SwitchRow
        id="invite-switch"
        label="Ajakan Kovani di struk & tautan"
        hint={`Dua baris kecil di bawah struk dan halaman pelanggan: "${inviteSentence}"`}
        checked={isShown}
        disabled={!isOwner || change.busy}
        onChange={change.run}
      />
      {!isOwner && (
        <Typography variant="body2" data-testid="invite-switch-note">
          {onlyOwnerChangesInvite}
        </Typography>
      )}
      <Button
        data-testid="invite-preview"
        onClick={() => showDialog(<ReceiptPreviewDialog title={previewTitle} note={note} />)}
        sx={{ ml: -1 }}
      >
        {previewTitle}
      </Button>
    </div>
  );
}
