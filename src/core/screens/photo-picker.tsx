/*
 * Asks where a payment photo should come from, then has the platform take or pick it. The hook
 * joins two steps: a sheet that closes with the chosen source, and `takePhoto`, which delivers the
 * bytes. Failures of the second step are shown in the feedback bar here, so a caller only has to
 * tell a photo from null.
 */
import PhotoCamera from '@mui/icons-material/PhotoCameraOutlined';
import PhotoLibrary from '@mui/icons-material/PhotoLibraryOutlined';
import List from '@mui/material/List';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { takePhoto } from '../../platform/browser/photos.ts';
import type { PhotoSource, PickedPhoto } from '../../platform/photos.ts';
import { AppError, errorText } from '../errors.ts';
import { useFeedback } from './feedback.tsx';

/** `const photo = await pickPhoto()`: null when the user changed their mind, or was told why it didn't work. */
export function usePhotoPicker(): () => Promise<PickedPhoto | null> {
  const { showSheet } = useNavigator();
  const { showError } = useFeedback();
  // A new function at every render, so an effect that lists it as a dependency would run each
  // time.
  return async () => {
    const source = await showSheet<PhotoSource>(<PhotoSourceSheet />);
    // The sheet was closed without a choice.
    if (!source) return null;
    const isCamera = source === 'CAMERA';
    try {
      // Camera pictures are asked for at a lower quality than those from the gallery, 0.7 against
      // 0.8, with the same longest side.
      const bytes = await takePhoto({ source, longestSide: 1600, quality: isCamera ? 0.7 : 0.8 });
      // Passes on null when no photo came back; otherwise the source goes along with the bytes.
      return bytes && { bytes, source };
    } catch (error) {
      const what = isCamera ? 'Kamera' : 'Galeri';
      // Wrapped so that the user reads which of the two failed, followed by the cause.
      showError(new AppError('CAMERA', `${what} tidak bisa dibuka: ${errorText(error)}`));
      return null;
    }
  };
}

function PhotoSourceSheet() {
  const close = useClose<PhotoSource>();
  return (
    <List
      subheader={
        <Typography component="h2" variant="h6" sx={{ px: 2, py: 1 }}>
          Foto bukti bayar
        </Typography>
      }
    >
      <ListItemButton data-testid="proof-camera" onClick={() => close('CAMERA')}>
        <ListItemIcon>
          <PhotoCamera />
        </ListItemIcon>
        <ListItemText primary="Ambil foto" />
      </ListItemButton>
      <ListItemButton data-testid="proof-gallery" onClick={() => close('GALLERY')}>
        <ListItemIcon>
          <PhotoLibrary />
        </ListItemIcon>
        <ListItemText primary="Pilih dari galeri" />
      </ListItemButton>
    </List>
  );
}
