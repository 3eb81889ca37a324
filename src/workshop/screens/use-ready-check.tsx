import { useNavigator } from 'kovani_mobile_ui';
import { call } from '../../core/screens/call.ts';
import { ConfirmDialog } from '../../core/screens/confirm-dialog.tsx';

/** Before an order is ready: false while it waits for a part, unless the user knows better. */
export function useReadyCheck(): (orderId: string) => Promise<boolean> {
  const { showDialog } = useNavigator();
  return async (orderId) => {
    const parts = await call.workshop.missingParts(orderId);
    if (parts.length === 0) return true;
    const isReady = await showDialog<boolean>(
      <ConfirmDialog
        title="Part belum datang"
        text={`${parts.join('\n')}\n\nPart pesanan yang tidak jadi dipasang tetap ditagih, kecuali ditolak atau dihapus dulu dari order.`}
        cancelLabel="Tunggu part"
        confirmLabel="Sudah dipasang"
        ids={{ text: 'missing-parts', confirm: 'ready-anyway', cancel: 'ready-wait' }}
      />,
    );
    return isReady === true;
  };
}
