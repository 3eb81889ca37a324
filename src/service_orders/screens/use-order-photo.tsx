import { useQuery } from '@tanstack/react-query';
import { useNavigator } from 'kovani_mobile_ui';
import { useEffect, useEffectEvent } from 'react';
import { hasCode } from '../../core/errors.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import type { OrderPhoto } from '../photos/order-photo.ts';

/** The picture, or what to say in its place. One that another device took comes from the server, if it is there. */
export function useOrderPhoto(photo: OrderPhoto): { picture: Uint8Array | undefined; text: string } {
  const { id, isOnServer, isServerInReach } = photo;
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: [call.serviceOrders.fetchOrderPhoto.name, id, isOnServer],
    queryFn: () => call.serviceOrders.fetchOrderPhoto(id),
    // A photo never changes.
    staleTime: 'static',
    throwOnError: false,
  });
  const isMissing = hasCode(error, 'PHOTO_NOT_FOUND');
  const tryAgain = useEffectEvent(() => {
    if (error && !isMissing) void refetch();
  });
  useEffect(() => {
    if (isServerInReach) tryAgain();
  }, [isServerInReach]);
  if (!isOnServer) return { picture: data, text: isFetching ? '' : 'Di HP lain\n(belum di server)' };
  const problem = isMissing ? 'Foto tidak ada di server' : 'Server tidak bisa dihubungi';
  return { picture: data, text: isFetching ? 'Mengunduh…' : problem };
}

/** Deletes a photo when the user is sure, and gives true then. */
export function useOrderPhotoRemoval({ id, isOnServer }: OrderPhoto): () => Promise<boolean> {
  const { showDialog } = useNavigator();
  const remove = useAction(async () => {
    await call.serviceOrders.deleteOrderPhoto(id);
    return true;
  }, 'Foto dihapus');
  return async () => {
    const isSure = await showDialog<boolean>(
      <ConfirmDialog
        title="Hapus foto?"
        text={isOnServer ? 'Foto dihapus dari HP ini dan dari server.' : 'Foto dihapus dari HP ini.'}
        confirmLabel="Hapus"
        isDangerous
        ids={{ confirm: 'order-photo-delete-ok' }}
      />,
    );
    return isSure === true && (await remove.run()) === true;
  };
}
