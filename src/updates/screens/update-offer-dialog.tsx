import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import type { UpdateFeed, UpdateFile } from '../feed.ts';
import { megabytesText } from './megabytes-text.ts';

/** Closes with true when the user wants the new version now. */
export const UpdateOfferDialog = ({ feed, file }: { feed: UpdateFeed; file: UpdateFile }) => (
  <ConfirmDialog
    title={`Versi baru ${feed.version} tersedia`}
    text={[feed.notes, `Ukuran unduhan ${megabytesText(file.size)}. Data di HP tetap aman.`]
      .filter(Boolean)
      .join('\n\n')}
    cancelLabel="Nanti"
    confirmLabel="Perbarui"
  />
);
