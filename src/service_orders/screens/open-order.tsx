import { useNavigator } from 'kovani_mobile_ui';
import { type ComponentType, createContext, use } from 'react';

/**
 * The screen that shows an order. It leads to the history of its vehicle and so can't be named there: the app's frame
 * does that.
 */
export const OrderScreenContext = createContext<ComponentType<{ id: string }> | null>(null);

export function useOpenOrder(): (orderId: string) => void {
  const { push } = useNavigator();
  const OrderScreen = use(OrderScreenContext);
  if (!OrderScreen) throw new Error('no order screen around this one');
  return (orderId) => void push(<OrderScreen id={orderId} />);
}
