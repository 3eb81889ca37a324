import PhotoCamera from '@mui/icons-material/PhotoCameraOutlined';
import PhotoLibrary from '@mui/icons-material/PhotoLibraryOutlined';
import { useNavigator } from 'kovani_mobile_ui';
import { AppError, errorText } from '../core/errors.ts';
import { takePhoto } from '../platform/browser/photos.ts';
import type { PhotoRequest, PhotoSource, PickedPhoto } from '../platform/photos.ts';
import { ChoiceSheet } from './choice-sheet.tsx';
import { useFeedback } from './feedback.tsx';

/** `const photo = await takeFrom('GALLERY')`: null when the user changed their mind, or was told why it didn't work. */
export function usePhotoSource(
  size?: Omit<PhotoRequest, 'source'>,
): (source: PhotoSource) => Promise<Uint8Array | null> {
  const { showError } = useFeedback();
  return async (source) => {
    const isCamera = source === 'CAMERA';
    try {
      return await takePhoto({ source, longestSide: 1600, quality: isCamera ? 0.7 : 0.8, ...size });
    } catch (error) {
      showError(photoError(error as Error, isCamera ? 'Kamera' : 'Galeri'));
      return null;
    }
  };
}

/** Browsers call it an invalid state when a file is no picture, or one of a kind that they don't know. */
const photoError = (error: Error, opened: string): AppError =>
  error.name === 'InvalidStateError'
    ? new AppError('PHOTO', 'Foto ini tidak bisa dibaca. Pilih foto lain, JPG atau PNG.')
    : new AppError('CAMERA', `${opened} tidak bisa dibuka: ${errorText(error)}`);

/** The same from wherever the user likes. */
export function usePhotoPicker(): () => Promise<PickedPhoto | null> {
  const { showSheet } = useNavigator();
  const takeFrom = usePhotoSource();
  return async () => {
    const source = await showSheet<PhotoSource>(sourceQuestion);
    const bytes = source ? await takeFrom(source) : null;
    return source && bytes ? { bytes, source } : null;
  };
}

const sourceQuestion = (
  <ChoiceSheet<PhotoSource>
    title="Foto bukti bayar"
    choices={[
      { answer: 'CAMERA', icon: PhotoCamera, label: 'Ambil foto', id: 'proof-camera' },
      { answer: 'GALLERY', icon: PhotoLibrary, label: 'Pilih dari galeri', id: 'proof-gallery' },
    ]}
  />
);
