import Typography from '@mui/material/Typography';
import { SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { RowList } from '../../screen_pieces/list-row.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import { VehicleRow } from './vehicle-row.tsx';
import { VehicleScreen } from './vehicle-screen.tsx';

/** With what a customer comes here. */
export function CustomerVehicles({ customerId }: { customerId: string }) {
  const { push } = useNavigator();
  const found = useRead(call.serviceOrders.searchVehicles, { customerId, limit: 50 });
  if (!found) return null;
  return (
    <section>
      <SectionHeader title={`Kendaraan (${found.count})`} />
      {found.count === 0 && <Typography color="textSecondary">Belum ada kendaraan</Typography>}
      <RowList>
        {found.vehicles.map((vehicle) => (
          <VehicleRow
            key={vehicle.id}
            vehicle={vehicle}
            data-testid={`customer-vehicle-${vehicle.plateKey}`}
            onClick={() => push(<VehicleScreen id={vehicle.id} />)}
          />
        ))}
      </RowList>
    </section>
  );
}
