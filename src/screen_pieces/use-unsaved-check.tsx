import { useLeaveCheck, useNavigator, useStayOpen } from 'kovani_mobile_ui';
import { ConfirmDialog } from './confirm-dialog.tsx';

/** What a form knows of itself, or whatever else somebody fills in. */
interface Unsaved {
  busy: boolean;
  isChanged: boolean;
  /** Drops what is kept of it: beside a list, the same may be opened again before the screen closes. */
  discard?: () => void;
}

/**
 * A stray tap on "back" must not throw away a long form: with changes it asks first, and while it saves it stays. Where the
 * main answer of a question of its own is to save, `save` does so and tells whether that went well.
 */
export function useUnsavedCheck(
  { busy, isChanged, discard }: Unsaved,
  question = usualQuestion,
  save: () => Promise<boolean> = async () => false,
): void {
  const { showDialog } = useNavigator();
  useStayOpen(busy);
  useLeaveCheck(isChanged && !busy, async () => {
    const wantsToSave = await showDialog<boolean>(question);
    if (wantsToSave === false) discard?.();
    return wantsToSave ? save() : wantsToSave === false;
  });
}

const usualQuestion = (
  <ConfirmDialog
    title="Isian belum disimpan"
    text="Simpan dulu agar isian tidak hilang?"
    cancelLabel="Keluar tanpa simpan"
    confirmLabel="Lanjut mengisi"
  />
);
