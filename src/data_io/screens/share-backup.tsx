import DialogContentText from '@mui/material/DialogContentText';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import {
  completeApproval,
  emptyApproval,
  SupervisorApprovalPanel,
} from '../../screen_pieces/supervisor-approval-panel.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useOfferFile } from '../../screen_pieces/use-share-file.ts';
import type { SharedBackup } from '../backup/backup-list.ts';

/** Hands a backup to another app. Whoever may not do that alone has somebody allow it. */
export function useShareBackup(needsApproval: boolean) {
  const { showDialog } = useNavigator();
  const offerFile = useOfferFile();
  return useAction(async (name: string) => {
    const file = needsApproval
      ? await showDialog<SharedBackup>(<ApprovalDialog name={name} />)
      : await call.dataIo.shareBackup(name, null);
    if (file) await offerFile(file);
  });
}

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
