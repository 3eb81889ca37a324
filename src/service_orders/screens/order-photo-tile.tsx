import OnServer from '@mui/icons-material/CloudDone';
import ButtonBase from '@mui/material/ButtonBase';
import Typography from '@mui/material/Typography';
import { useNavigator } from 'kovani_mobile_ui';
import { PhotoPicture } from '../../screen_pieces/photo-picture.tsx';
import type { OrderPhoto } from '../photos/order-photo.ts';
import { OrderPhotoViewer, photoCaption } from './order-photo-viewer.tsx';
import { useOrderPhoto, useOrderPhotoRemoval } from './use-order-photo.tsx';

interface OrderPhotoTileProps {
  photo: OrderPhoto;
  mayDelete: boolean;
}

/** A tap opens the photo, a long press deletes it. */
export function OrderPhotoTile({ photo, mayDelete }: OrderPhotoTileProps) {
  const { push } = useNavigator();
  const { picture, text } = useOrderPhoto(photo);
  const remove = useOrderPhotoRemoval(photo);
  return (
    <ButtonBase
      data-testid={`photo-${photo.id}`}
      disabled={!picture}
      onClick={() => push(<OrderPhotoViewer photo={photo} mayDelete={mayDelete} />)}
      onContextMenu={(event) => {
        event.preventDefault();
        if (mayDelete) void remove();
      }}
      sx={{ width: 88, height: 88, borderRadius: '8px', overflow: 'hidden', bgcolor: 'action.hover' }}
    >
      {picture ? (
        <PhotoPicture photo={picture} alt={photoCaption(photo)} sx={{ width: 1, height: 1, objectFit: 'cover' }} />
      ) : (
        <Typography variant="caption" sx={{ p: 0.5, whiteSpace: 'pre-line' }}>
          {text}
        </Typography>
      )}
      {picture && photo.isOnServer && (
        <OnServer
          sx={{
            position: 'absolute',
            right: 4,
            bottom: 4,
            fontSize: '1.125rem',
            color: 'white',
            filter: 'drop-shadow(0 0 2px black)',
          }}
        />
      )}
    </ButtonBase>
  );
}
