import PhotoCamera from '@mui/icons-material/PhotoCameraOutlined';
import PhotoLibrary from '@mui/icons-material/PhotoLibraryOutlined';
import { useNavigator } from 'kovani_mobile_ui';
import { AppError, errorText, fail } from '../core/errors.ts';
import { takePhoto } from '../platform/browser/photos.ts';
import type { PhotoRequest, PhotoSource, PickedPhoto } from '../platform/photos.ts';
import { ChoiceSheet } from './choice-sheet.tsx';
import { useFeedback } from './feedback.tsx';

/**
 * Photos that were chosen for what is about to be saved, and are still being read. Saving waits for these, but never for an
 * open camera.
 */
export class ChosenPhotos<Photo> {
  private readonly inReading = new Set<Promise<Photo | null>>();

  /** Gives the photo that is taken, and null when there is none. */
  async add(take: (onChosen: () => void) => Promise<Photo | null>): Promise<Photo | null> {
    const photo = take(() => this.inReading.add(photo));
    try {
      return await photo;
    } finally {
      this.inReading.delete(photo);
    }
  }

  /** Those that the screen doesn't have yet. Of one that can't be read the user was told, and takes another first. */
  async read(): Promise<Photo[]> {
    const photos = await Promise.all(this.inReading);
    return photos.map((photo) => photo ?? fail(new AppError('CANCELLED', 'Dibatalkan')));
  }
}

/** `const photo = await takeFrom('GALLERY')`: null when the user changed their mind, or was told why it didn't work. */
export function usePhotoSource(
  size?: Pick<PhotoRequest, 'longestSide' | 'quality'>,
): (source: PhotoSource, onChosen?: () => void) => Promise<Uint8Array | null> {
  const { showError } = useFeedback();
  return async (source, onChosen) => {
    const isCamera = source === 'CAMERA';
    try {
      return await takePhoto({ source, longestSide: 1600, quality: isCamera ? 0.7 : 0.8, ...size, onChosen });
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
export function usePhotoPicker(): (onChosen?: () => void) => Promise<PickedPhoto | null> {
  const { showSheet } = useNavigator();
  const takeFrom = usePhotoSource();
  return async (onChosen) => {
    const source = await showSheet<PhotoSource>(sourceQuestion);
    const bytes = source ? await takeFrom(source, onChosen) : null;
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
