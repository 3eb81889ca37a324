import Delete from '@mui/icons-material/DeleteOutlined';
import Button from '@mui/material/Button';
import Typography from '@mui/material/Typography';
import { CenteredNotice, MaxWidthContainer, Screen, useClose } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { ZoomArea } from '../../sales/screens/zoom-area.tsx';
import { PhotoPicture } from '../../screen_pieces/photo-picture.tsx';
import { isPhotoStage, type OrderPhoto, orderPhotoLabels } from '../photos/order-photo.ts';
import { useOrderPhoto, useOrderPhotoRemoval } from './use-order-photo.tsx';

interface OrderPhotoViewerProps {
  photo: OrderPhoto;
  mayDelete: boolean;
}

/** One photo in full. */
export function OrderPhotoViewer({ photo, mayDelete }: OrderPhotoViewerProps) {
  const close = useClose();
  const { picture, text } = useOrderPhoto(photo);
  const remove = useOrderPhotoRemoval(photo);
  return (
    <Screen
      title="Foto kondisi"
      fixed
      actions={
        mayDelete && (
          <Button color="error" startIcon={<Delete />} onClick={async () => (await remove()) && close()}>
            Hapus
          </Button>
        )
      }
      footer={
        <MaxWidthContainer>
          <Typography>{photoCaption(photo)}</Typography>
        </MaxWidthContainer>
      }
    >
      {picture ? (
        <ZoomArea>
          <PhotoPicture photo={picture} alt={photoCaption(photo)} sx={{ width: 1, height: 1, objectFit: 'contain' }} />
        </ZoomArea>
      ) : (
        <CenteredNotice>{text}</CenteredNotice>
      )}
    </Screen>
  );
}

/** "Temuan · Kampas rem tipis · 5 Jan 09:07" */
export const photoCaption = ({ stage, note, takenAt }: OrderPhoto): string =>
  [isPhotoStage(stage) ? orderPhotoLabels[stage] : stage, note, formatDayMonthTime(takenAt)]
    .filter(Boolean)
    .join(' · ');
