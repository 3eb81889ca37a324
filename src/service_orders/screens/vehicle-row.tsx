import ChevronRight from '@mui/icons-material/ChevronRight';
import type { ListItemButtonProps } from '@mui/material/ListItemButton';
import { ListRow } from '../../screen_pieces/list-row.tsx';
import { VehicleIcon } from '../../screen_pieces/vehicle-type-picker.tsx';
import type { FoundVehicle } from '../vehicles/vehicle-search.ts';
import { vehicleDescription } from '../vehicles/vehicle-text.ts';

interface VehicleRowProps extends ListItemButtonProps {
  vehicle: Omit<FoundVehicle, 'ownerName'>;
  /** Left out where everybody knows whose it is. */
  owner?: string | null;
}

/** A vehicle to tap on, by its plate. */
export const VehicleRow = ({ vehicle, owner, ...button }: VehicleRowProps) => (
  <ListRow
    icon={<VehicleIcon type={vehicle.type} />}
    title={vehicle.plate}
    details={[vehicleDescription(vehicle), owner].filter(Boolean).join(' · ')}
    trailing={<ChevronRight />}
    {...button}
  />
);
