import AirportShuttle from '@mui/icons-material/AirportShuttleOutlined';
import Commute from '@mui/icons-material/CommuteOutlined';
import DirectionsCar from '@mui/icons-material/DirectionsCarOutlined';
import TwoWheeler from '@mui/icons-material/TwoWheeler';
import Chip from '@mui/material/Chip';
import type { SvgIconProps } from '@mui/material/SvgIcon';
import type { ComponentType } from 'react';
import { isVehicleType, type VehicleType, vehicleTypeLabels } from '../core/config/vehicle-types.ts';
import { ChipRow } from './filters.tsx';
import { MarkedGroup } from './marked-group.tsx';

const icons: Record<VehicleType, ComponentType<SvgIconProps>> = {
  MOTOR: TwoWheeler,
  CAR_SMALL: DirectionsCar,
  CAR_BIG: AirportShuttle,
  OTHER: Commute,
};

export function VehicleIcon({ type, ...props }: SvgIconProps & { type: string }) {
  const Icon = icons[isVehicleType(type) ? type : 'OTHER'];
  return <Icon {...props} />;
}

interface VehicleTypePickerProps {
  /** Null while none is chosen. */
  value: string | null;
  onChange: (type: VehicleType) => void;
  error?: boolean;
  helperText?: string;
}

export const VehicleTypePicker = ({ value, onChange, error, helperText }: VehicleTypePickerProps) => (
  <MarkedGroup error={error} helperText={helperText}>
    <ChipRow>
      {(Object.keys(icons) as VehicleType[]).map((type) => (
        <Chip
          key={type}
          data-testid={`vehicle-type-${type}`}
          icon={<VehicleIcon type={type} />}
          label={vehicleTypeLabels[type]}
          color={type === value ? 'secondary' : 'default'}
          variant={type === value ? 'filled' : 'outlined'}
          aria-pressed={type === value}
          onClick={() => onChange(type)}
          sx={{ minHeight: 48, px: 0.75, borderRadius: 6, fontSize: '1rem', '& .MuiChip-icon': { fontSize: 22 } }}
        />
      ))}
    </ChipRow>
  </MarkedGroup>
);
