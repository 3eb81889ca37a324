import { ConfirmDialog } from './confirm-dialog.tsx';

/** For who opens a form while what is left in it was begun for something else. */
export const draftQuestion = (begun = '') => (
  <ConfirmDialog
    title="Lanjutkan isian yang tadi?"
    text={`Masih ada isian yang belum disimpan${begun && `: ${begun}`}. Kalau mulai baru, isian itu dihapus.`}
    cancelLabel="Mulai baru"
    confirmLabel="Lanjutkan"
    ids={{ confirm: 'draft-continue', cancel: 'draft-new' }}
  />
);
