import Camera from '@mui/icons-material/PhotoCameraOutlined';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { SectionHeader } from 'kovani_mobile_ui';
import { useEffect, useEffectEvent, useRef } from 'react';
import { call } from '../../screen_pieces/call.ts';
import { OrderPhotoTile } from '../../service_orders/screens/order-photo-tile.tsx';
import type { ServiceOrderView } from '../order-view.ts';
import { useOrderCamera } from './use-order-camera.ts';

interface OrderPhotoSectionProps {
  order: ServiceOrderView;
  photoAtOnce: boolean;
}

/** In what condition the vehicle came, and what was found and done. */
export function OrderPhotoSection({ order, photoAtOnce }: OrderPhotoSectionProps) {
  const { id, photos, canChange, details } = order;
  const { takePhoto, busy } = useOrderCamera(
    (photo) => call.serviceOrders.addOrderPhoto(id, photo),
    'Foto disimpan di HP ini',
  );

  const isWanted = useRef(photoAtOnce);
  const button = useRef<HTMLButtonElement>(null);
  const beginWithPhoto = useEffectEvent(() => {
    // Where the browser opens no camera by itself, the next tap does.
    button.current?.scrollIntoView({ block: 'center' });
    button.current?.focus({ preventScroll: true });
    return takePhoto();
  });
  useEffect(() => {
    if (isWanted.current) void beginWithPhoto();
    isWanted.current = false;
  }, []);

  return (
    <section>
      <SectionHeader
        title={`Foto kondisi (${photos.length})`}
        trailing={
          canChange && (
            <Button
              ref={button}
              startIcon={<Camera />}
              loading={busy}
              loadingPosition="start"
              data-testid="order-photo-add"
              onClick={takePhoto}
            >
              Ambil foto
            </Button>
          )
        }
      />
      {details.keepPhotos && (
        <Typography variant="body2" color="textSecondary" data-testid="order-photos-kept" sx={{ mb: 1 }}>
          Foto order ini disimpan (tidak dihapus otomatis).
        </Typography>
      )}
      <Box sx={{ overflowX: 'auto' }}>
        <Stack direction="row" sx={{ gap: 1, width: 'max-content' }}>
          {photos.map((photo) => (
            <OrderPhotoTile key={photo.id} photo={photo} mayDelete={canChange} />
          ))}
        </Stack>
      </Box>
    </section>
  );
}
