import { call } from '../../screen_pieces/call.ts';
import { useMayCall } from '../../screen_pieces/session.tsx';

/** Whether the user can note what a supplier brings, and so may be sent there. */
export function useDeliveryCheck(): () => Promise<boolean> {
  const mayNote = useMayCall()(call.purchasing.postGoodsReceipt);
  return async () => mayNote && !(await call.app.loadRootState()).modulesOff.includes('purchasing');
}
