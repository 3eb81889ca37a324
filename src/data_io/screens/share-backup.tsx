import DialogContentText from '@mui/material/DialogContentText';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { shareFile } from '../../platform/browser/share.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import {
  completeApproval,
  emptyApproval,
  SupervisorApprovalPanel,
} from '../../screen_pieces/supervisor-approval-panel.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useForm } from '../../screen_pieces/use-form.ts';
import type { SharedBackup } from '../backup/backup-list.ts';

/** Hands a backup to another app. Whoever may not do that alone has somebody allow it. */
export function useShareBackup(needsApproval: boolean) {
  const { showDialog } = useNavigator();
  return useAction(async (name: string) => {
    const file = needsApproval
      ? await showDialog<SharedBackup>(<ApprovalDialog name={name} />)
      : await call.dataIo.shareBackup(name, null);
    if (!file) return;
    const outcome = await shareFile(file);
    const isSent =
      outcome === 'saved' ? await showDialog<boolean>(<SentOnQuestion name={name} />) : outcome === 'shared';
    if (isSent) await call.dataIo.noteBackupSent(name);
  });
}

/** For a file that is still on the phone, and that only its user can send on. */
const SentOnQuestion = ({ name }: { name: string }) => (
  <ConfirmDialog
    title="Sudah dikirim ke luar HP ini?"
    text={`${name} disimpan di folder Download. Kirim dari sana ke Google Drive / WhatsApp: selama hanya di HP ini, backup ikut hilang bersama HP.`}
    confirmLabel="Sudah dikirim"
    cancelLabel="Belum"
    ids={{ confirm: 'backup-sent' }}
  />
);

/** Closes with the file. */
function ApprovalDialog({ name }: { name: string }) {
  const close = useClose<SharedBackup>();
  const form = useForm({ approval: emptyApproval }, async ({ approval }) =>
    close(await call.dataIo.shareBackup(name, completeApproval(approval))),
  );
  return (
    <FormDialog form={form} title="Bagikan file backup?" submitLabel="Bagikan">
      <DialogContentText>Siapa pun yang memegang file ini bisa membaca semua data toko.</DialogContentText>
      <SupervisorApprovalPanel reason="Membagikan backup perlu persetujuan pemilik." form={form} />
    </FormDialog>
  );
}
