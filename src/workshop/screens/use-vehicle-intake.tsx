import { useNavigator } from 'kovani_mobile_ui';
import { CheckInDoneScreen } from './check-in-done-screen.tsx';
import { VehicleIntakeScreen } from './vehicle-intake-screen.tsx';

/** Takes in one vehicle after the other, until nobody waits at the gate. */
export function useVehicleIntake(): () => Promise<void> {
  const { push } = useNavigator();
  return async () => {
    let isNext: boolean | undefined = true;
    while (isNext) {
      const orderId = await push<string>(<VehicleIntakeScreen />);
      if (orderId === undefined) return;
      isNext = await push<boolean>(<CheckInDoneScreen orderId={orderId} />);
    }
  };
}
