/*
 * Shows the photo of a payment proof in a zoomable area, with a footer that says how long and
 * where it is kept. A photo that the proof carries is drawn at once; otherwise RemotePhoto tries
 * to download it. Users who may change the proof can replace or delete it, and either one closes
 * the screen once it has succeeded.
 */
import AddPhoto from '@mui/icons-material/AddPhotoAlternateOutlined';
import BrokenImage from '@mui/icons-material/BrokenImageOutlined';
import Delete from '@mui/icons-material/DeleteOutlined';
import Button from '@mui/material/Button';
import CircularProgress from '@mui/material/CircularProgress';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { useQuery } from '@tanstack/react-query';
import { Screen, useClose, useNavigator, useStayOpen } from 'kovani_mobile_ui';
import { AppError } from '../../core/errors.ts';
import { elsewhereText } from '../../core/photos/photo-kind.ts';
import type { PickedPhoto } from '../../platform/photos.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { usePhotoPicker } from '../../screen_pieces/photo-picker.tsx';
import { PhotoPicture } from '../../screen_pieces/photo-picture.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { type PaymentProof, proofStorageText, purgeDateText } from '../payment-proofs/payment-proof.ts';
import { ZoomArea } from './zoom-area.tsx';

/** One proof in full. It closes when its photo is replaced or deleted. */
export function PaymentProofViewer({ proof, mayChange }: { proof: PaymentProof; mayChange: boolean }) {
  const close = useClose();
  const { showDialog } = useNavigator();
  const pickPhoto = usePhotoPicker();
  // Closing comes after the awaited save, so a save that fails leaves the viewer open with the old
  // photo. The deletion below works the same way.
  const replace = useAction(async (photo: PickedPhoto) => {
    await call.sales.savePaymentProof(proof.saleId, photo, proof.paymentId);
    close();
  }, 'Foto bukti diganti');
  const remove = useAction(async () => {
    await call.sales.deletePaymentProof(proof.id);
    close();
  }, 'Foto bukti dihapus');
  // One flag for both actions: while either runs, both buttons are disabled, so a proof can't be
  // deleted in the middle of being replaced.
  const isBusy = replace.busy || remove.busy;
  useStayOpen(isBusy);

  const pickOther = async () => {
    const photo = await pickPhoto();
    // Without a picked photo nothing is saved and the old one stays.
    if (photo) await replace.run(photo);
  };
  const askToDelete = async () => {
    // The question names the server only if the photo is stored there, so that the user knows how
    // far the deletion reaches.
    const isOnServer = proof.storage === 'server';
    const isSure = await showDialog<boolean>(
      <ConfirmDialog
        title="Hapus foto bukti?"
        text={isOnServer ? 'Foto dihapus dari HP ini dan dari server.' : 'Foto dihapus dari HP ini.'}
        confirmLabel="Hapus"
        isDangerous
        ids={{ confirm: 'proof-delete-ok' }}
      />,
    );
    if (isSure) await remove.run();
  };

  return (
    <Screen
      title="Foto bukti bayar"
      fixed
      footer={
        <Stack sx={{ maxWidth: 760, mx: 'auto', p: 2, gap: 1.5 }}>
          <Typography variant="body2" color="textSecondary">
            {`Disimpan sampai ${purgeDateText(proof)}, lalu dihapus otomatis. ${proofStorageText[proof.storage]}.`}
          </Typography>
          {mayChange && (
            <Stack direction="row" sx={{ gap: 1, '& > *': { flex: 1 } }}>
              <Button
                color="error"
                data-testid="proof-view-delete"
                startIcon={<Delete />}
                disabled={isBusy}
                onClick={askToDelete}
              >
                Hapus
              </Button>
              <Button
                variant="outlined"
                data-testid="proof-view-replace"
                startIcon={<AddPhoto />}
                disabled={isBusy}
                onClick={pickOther}
              >
                Ganti
              </Button>
            </Stack>
          )}
        </Stack>
      }
    >
      {proof.photo ? <FullPhoto photo={proof.photo} /> : <RemotePhoto proof={proof} />}
    </Screen>
  );
}

/**
 * Used for photos from the device and downloaded ones alike, so both zoom and fit the same way.
 * "contain" shows the whole photo without cropping it.
 */
const FullPhoto = ({ photo }: { photo: Uint8Array }) => (
  <ZoomArea>
    <PhotoPicture photo={photo} alt="Foto bukti bayar" sx={{ width: 1, height: 1, objectFit: 'contain' }} />
  </ZoomArea>
);

/** The photo of another device: it comes from the server, if it is there. */
function RemotePhoto({ proof }: { proof: PaymentProof }) {
  // Decides on the retry button as well as the download, since refetch would run the query even
  // while it is disabled.
  const isOnServer = proof.storage === 'server';
  // The proof's id is part of the key, so that each proof has its own cached photo.
  const download = useQuery({
    queryKey: [call.sales.fetchPaymentProofPhoto.name, proof.id],
    queryFn: () => call.sales.fetchPaymentProofPhoto(proof.id),
    enabled: isOnServer,
    // What went wrong stands in the photo's place; the rest of the page still serves.
    throwOnError: false,
  });
  // Checked before the fetching state, so a photo that is already here stays visible while it is
  // fetched again.
  if (download.data) return <FullPhoto photo={download.data} />;
  // A disabled query stays pending for good but isn't fetching. Going by isFetching therefore
  // gives a photo that isn't on the server its explanation instead of an endless spinner, and
  // shows the spinner again on a retry.
  return (
    <Stack sx={{ height: 1, p: 3, gap: 1.5, alignItems: 'center', justifyContent: 'center', textAlign: 'center' }}>
      {download.isFetching ? (
        <CircularProgress />
      ) : (
        <>
          <BrokenImage color="disabled" sx={{ fontSize: 48 }} />
          <Typography>{problemText(download.error)}</Typography>
          {isOnServer && (
            <Button variant="contained" onClick={() => download.refetch()}>
              Coba lagi
            </Button>
          )}
        </>
      )}
    </Stack>
  );
}

/**
 * A query that never ran has no error, so null leads to the text about photos kept elsewhere. An
 * AppError brings its own message for the user; other errors get a general one instead of their
 * technical text.
 */
function problemText(error: Error | null): string {
  if (error === null) return elsewhereText;
  return error instanceof AppError ? error.message : 'Foto belum bisa diunduh. Periksa internet lalu coba lagi.';
}
