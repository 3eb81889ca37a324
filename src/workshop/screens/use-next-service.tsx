import { useNavigator } from 'kovani_mobile_ui';
import type { ServiceOrderView } from '../order-view.ts';
import { NextServiceDialog } from './next-service-dialog.tsx';

/** Before an order is ready: when its vehicle should come again. False when somebody turns back. */
export function useNextService(): (order: ServiceOrderView) => Promise<boolean> {
  const { showDialog } = useNavigator();
  return async (order) => {
    const start = order.road.nextService;
    return start === null || (await showDialog<boolean>(<NextServiceDialog order={order} start={start} />)) === true;
  };
}
