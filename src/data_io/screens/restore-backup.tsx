import Restore from '@mui/icons-material/SettingsBackupRestore';
import Button from '@mui/material/Button';
import DialogContentText from '@mui/material/DialogContentText';
import { useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import type { SupervisorApproval } from '../../core/approval.ts';
import { validationError } from '../../core/errors.ts';
import type { Progress } from '../../core/long-work.ts';
import { chooseFile } from '../../platform/browser/choose-file.ts';
import { call, startLongWork } from '../../screen_pieces/call.ts';
import { SwitchRow } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import {
  completeApproval,
  emptyApproval,
  SupervisorApprovalPanel,
} from '../../screen_pieces/supervisor-approval-panel.tsx';
import { type Form, useForm } from '../../screen_pieces/use-form.ts';
import { useLongAction } from '../../screen_pieces/use-long-action.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { WorkProgress } from '../../screen_pieces/work-progress.tsx';
import type { Owner } from '../../staff/forgotten-pin.ts';
import { NewOwnerPin } from '../../staff/screens/new-owner-pin.tsx';
import { isOfLeftStore } from '../backup/backup-names.ts';
import { contentText } from '../backup/content-text.ts';
import type { BackupSource, RestoreQuestion } from '../backup/restore-backup.ts';

/** Reads a backup, tells what it holds, and puts it in the place of the store when the user wants that. */
export function useRestore() {
  const { showDialog } = useNavigator();
  const { run, busy } = useLongAction(call.dataIo.loadRestoreQuestion);
  const restore = async (source: BackupSource) => {
    const question = await run(source);
    if (question) await showDialog(<RestoreDialog source={source} question={question} />);
  };
  return { restore, busy };
}

/** For a backup that comes from another phone, a chat or a memory card. */
export function RestoreFromFileButton({ disabled = false }: { disabled?: boolean }) {
  const { restore, busy } = useRestore();
  const choose = async () => {
    // Android knows no kind for these files, and would grey them out if one were asked for.
    const file = await chooseFile({});
    if (file) await restore(file);
  };
  return (
    <Button variant="outlined" startIcon={<Restore />} disabled={disabled || busy} onClick={choose}>
      {busy ? 'Memeriksa file…' : 'Pulihkan dari file'}
    </Button>
  );
}

/** The way back for who has left a store to join another one, as long as they haven't. */
export function FormerStoreButton() {
  const { restore, busy } = useRestore();
  // Such a backup stays for good: only as the newest one is it of the store that was left just now.
  const newest = useRead(call.dataIo.loadBackups)?.files[0];
  if (!newest || !isOfLeftStore(newest.name)) return null;
  return (
    <Button disabled={busy} onClick={() => restore(newest.name)}>
      Kembali ke toko sebelumnya
    </Button>
  );
}

interface Fields {
  approval: SupervisorApproval;
  isForgotten: boolean;
  ownerId: string;
  pin: string;
  repeat: string;
}

interface RestoreDialogProps {
  source: BackupSource;
  question: RestoreQuestion;
}

/** It doesn't close when all goes well: the app starts again. */
function RestoreDialog({ source, question }: RestoreDialogProps) {
  const { needsApproval, replacesStore, sharesStore, leavesSharedStore, owners } = question;
  const [progress, setProgress] = useState<Progress | null>(null);
  const known: Fields = {
    approval: emptyApproval,
    isForgotten: false,
    ownerId: owners[0]?.id ?? '',
    pin: '',
    repeat: '',
  };
  const form = useForm(known, async ({ approval, isForgotten, ownerId, pin, repeat }) => {
    const approved = needsApproval ? completeApproval(approval) : null;
    if (isForgotten && repeat !== pin) throw validationError('Ulangi PIN tidak sama', 'repeat');
    const newPin = isForgotten ? { ownerId, pin } : null;
    await startLongWork(call.dataIo.restoreBackup, [source, approved, newPin], setProgress).result;
  });
  return (
    <FormDialog
      form={form}
      title="Pulihkan backup ini?"
      submitLabel="Pulihkan"
      submitId="restore-confirm"
      busyText="Memulihkan…"
      isDangerous={replacesStore}
    >
      <DialogContentText sx={{ whiteSpace: 'pre-line' }}>
        {contentText(question)}
        {'\n\n'}
        {replacesStore
          ? 'Data di HP ini akan DIGANTI isi backup. Data sekarang disimpan dulu sebagai backup "sebelum-pulihkan". Aplikasi akan ditutup; buka lagi setelahnya.'
          : 'Setelah itu, masuk dengan akun dan PIN toko ini.\n\nToko dipakai juga di HP lain? Sambungkan HP ini di Pengaturan → Sinkronisasi, supaya penjualan HP lain masuk.'}
        {sharesStore &&
          (leavesSharedStore
            ? '\n\nHP ini juga keluar dari toko: perubahannya tidak lagi sampai ke server dan HP lain. Masuk lagi di Pengaturan → Sinkronisasi dengan kode dari HP lain.'
            : '\n\nYang sudah terkirim ke server akan masuk lagi.')}
      </DialogContentText>
      {owners.length > 0 && <ForgottenPin owners={owners} form={form} />}
      {needsApproval && <SupervisorApprovalPanel reason="Memulihkan backup perlu persetujuan pemilik." form={form} />}
      {form.busy && <WorkProgress progress={progress} />}
    </FormDialog>
  );
}

/** Without it a shop whose only owner has forgotten the PIN would stay closed: the backup carries the same one. */
function ForgottenPin({ owners, form }: { owners: readonly Owner[]; form: Form<Fields> }) {
  return (
    <>
      <SwitchRow label="PIN pemilik lupa? Buat yang baru" id="restore-new-pin" {...form.toggle('isForgotten')} />
      {form.values.isForgotten && <NewOwnerPin owners={owners} form={form} />}
    </>
  );
}
