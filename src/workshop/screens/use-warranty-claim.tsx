import { useNavigator } from 'kovani_mobile_ui';
import { useOpenOrder } from '../../service_orders/screens/open-order.tsx';
import { WarrantyClaimScreen } from './warranty-claim-screen.tsx';

/** A vehicle comes back with work that is under warranty. Its new order follows the claim. */
export function useWarrantyClaim(): (vehicleId: string) => Promise<void> {
  const { push } = useNavigator();
  const openOrder = useOpenOrder();
  return async (vehicleId) => {
    const newOrderId = await push<string>(<WarrantyClaimScreen vehicleId={vehicleId} />);
    if (newOrderId) openOrder(newOrderId);
  };
}
