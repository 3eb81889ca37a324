import { useNavigator } from 'kovani_mobile_ui';
import { type AfterCheckIn, CheckInDoneScreen } from './check-in-done-screen.tsx';
import { ServiceOrderDetailScreen } from './service-order-detail-screen.tsx';
import { VehicleIntakeScreen } from './vehicle-intake-screen.tsx';

/** Takes in one vehicle after the other, until nobody waits at the gate. */
export function useVehicleIntake(): () => Promise<void> {
  const { push } = useNavigator();
  return async () => {
    let next: AfterCheckIn | undefined = 'next-vehicle';
    while (next === 'next-vehicle') {
      const orderId = await push<string>(<VehicleIntakeScreen />);
      if (orderId === undefined) return;
      next = await push<AfterCheckIn>(<CheckInDoneScreen orderId={orderId} />);
      if (next === 'order' || next === 'photos') {
        await push(<ServiceOrderDetailScreen id={orderId} photoAtOnce={next === 'photos'} />);
      }
    }
  };
}
