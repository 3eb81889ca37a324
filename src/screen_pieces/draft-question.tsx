import { ConfirmDialog } from './confirm-dialog.tsx';

/** For who opens a form while what is left in it was begun for something else. */
export const draftQuestion = (begun = '') => (
  <ConfirmDialog
    // Whose it is stands in the largest letters: many read nothing else before they go on.
    title={begun ? `Lanjutkan isian ${begun}?` : 'Lanjutkan isian yang tadi?'}
    text="Masih ada isian yang belum disimpan. Kalau mulai baru, isian itu dihapus."
    cancelLabel="Mulai baru"
    confirmLabel="Lanjutkan"
    ids={{ confirm: 'draft-continue', cancel: 'draft-new' }}
  />
);
