import { useNavigator } from 'kovani_mobile_ui';
import { useCustomerPicker } from '../../customers/screens/customer-picker.tsx';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { type Action, useAction } from '../../screen_pieces/use-action.ts';

/** Puts a name to an order, and tells whether one was chosen. Null for those who may not. */
export function useOrderCustomer(orderId: string): Action<[], boolean> | null {
  const pickCustomer = useCustomerPicker();
  const mayPick = useMay('customers.view');
  const mayTakeMoney = useMay('sales.checkout');
  const change = useAction(async () => {
    const customer = await pickCustomer();
    if (customer) await call.serviceOrders.changeOrderCustomer(orderId, customer.id);
    return customer !== undefined;
  });
  return mayPick && mayTakeMoney ? change : null;
}

/** Asks who has just been named a vehicle's owner whether an order without a name is theirs, too. */
export function useNamelessOrders(): (vehicleId: string, owner: { id: string; name: string }) => Promise<void> {
  const { showDialog } = useNavigator();
  const mayTakeMoney = useMay('sales.checkout');
  return async (vehicleId, { id: customerId, name }) => {
    const orders = mayTakeMoney ? await call.serviceOrders.namelessOrders(vehicleId) : [];
    for (const { id, number } of orders) {
      const isTheirs = await showDialog<boolean>(
        <ConfirmDialog
          title={`Order ${number} juga milik ${name}?`}
          text="Order yang sedang berjalan ini masih tanpa nama."
          cancelLabel="Bukan"
          confirmLabel="Ya, milik dia"
          ids={{ confirm: 'order-also-theirs' }}
        />,
      );
      if (isTheirs) await call.serviceOrders.changeOrderCustomer(id, customerId);
    }
  };
}
