import { useLeaveCheck, useNavigator } from 'kovani_mobile_ui';
import { ConfirmDialog } from './confirm-dialog.tsx';

/** A stray tap on "back" must not throw away a long form: while it has changes, leaving it is asked for. */
export function useUnsavedCheck(hasChanges: boolean, question = usualQuestion): void {
  const { showDialog } = useNavigator();
  useLeaveCheck(hasChanges, async () => (await showDialog<boolean>(question)) === false);
}

const usualQuestion = (
  <ConfirmDialog
    title="Isian belum disimpan"
    text="Simpan dulu agar isian tidak hilang?"
    cancelLabel="Keluar tanpa simpan"
    confirmLabel="Lanjut mengisi"
  />
);
