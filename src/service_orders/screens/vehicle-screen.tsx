import Edit from '@mui/icons-material/EditOutlined';
import More from '@mui/icons-material/MoreVert';
import Person from '@mui/icons-material/PersonOutlined';
import Plate from '@mui/icons-material/PinOutlined';
import IconButton from '@mui/material/IconButton';
import { Screen, useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import { useCustomerPicker } from '../../customers/screens/customer-picker.tsx';
import { call } from '../../screen_pieces/call.ts';
import { ChoiceSheet } from '../../screen_pieces/choice-sheet.tsx';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { RefusedScreen } from '../../screen_pieces/refused-screen.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import { PlateCorrectionDialog } from './plate-correction-dialog.tsx';
import { useNamelessOrders } from './use-order-customer.tsx';
import { VehicleContents } from './vehicle-contents.tsx';
import { VehicleEditDialog } from './vehicle-edit-dialog.tsx';

/** One vehicle: whose it is, and everything that was done to it here. */
export function VehicleScreen({ id }: { id: string }) {
  // With its right plate it is another vehicle.
  const [vehicleId, setVehicleId] = useState(id);
  const { answer: history, refusal } = useReadOrRefusal(call.serviceOrders.vehicleServiceHistory, vehicleId);
  const { showDialog, showSheet } = useNavigator();
  const changeOwner = useOwnerChange(vehicleId);
  if (!history) return <RefusedScreen refusal={refusal} />;

  const { vehicle } = history;
  const edit = () => showDialog(<VehicleEditDialog vehicle={vehicle} />);
  const correctPlate = async () => {
    const correctedId = await showDialog<string>(<PlateCorrectionDialog vehicle={vehicle} />);
    if (correctedId !== undefined) setVehicleId(correctedId);
  };
  const openMenu = async () => {
    const action = await showSheet<() => void>(
      <ChoiceSheet
        title={vehicle.plate}
        choices={[
          { answer: edit, icon: Edit, label: 'Ubah data kendaraan', id: 'vehicle-edit' },
          ...(changeOwner ? [{ answer: changeOwner, icon: Person, label: 'Ganti pemilik' }] : []),
          { answer: correctPlate, icon: Plate, label: 'Ubah plat (salah ketik)', id: 'vehicle-plate' },
        ]}
      />,
    );
    action?.();
  };
  return (
    <Screen
      title={vehicle.plate}
      actions={
        <IconButton aria-label="Menu" data-testid="vehicle-menu" onClick={openMenu}>
          <More />
        </IconButton>
      }
    >
      <VehicleContents history={history} onChangeOwner={changeOwner} />
    </Screen>
  );
}

/** Null for those who may not see the customers to choose from. */
function useOwnerChange(vehicleId: string): (() => void) | null {
  const mayChoose = useMay('customers.view');
  const pickCustomer = useCustomerPicker();
  const { showMessage } = useFeedback();
  const nameOrders = useNamelessOrders();
  const change = useAction(async () => {
    const customer = await pickCustomer();
    if (!customer) return;
    await call.serviceOrders.changeVehicleOwner(vehicleId, customer.id);
    showMessage('Pemilik diganti');
    await nameOrders(vehicleId, customer);
  });
  return mayChoose ? () => void change.run() : null;
}
