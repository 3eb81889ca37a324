import AirportShuttle from '@mui/icons-material/AirportShuttleOutlined';
import Commute from '@mui/icons-material/CommuteOutlined';
import DirectionsCar from '@mui/icons-material/DirectionsCarOutlined';
import TwoWheeler from '@mui/icons-material/TwoWheeler';
import Chip from '@mui/material/Chip';
import type { ComponentType } from 'react';
import { type VehicleType, vehicleTypeLabels } from '../config/vehicle-types.ts';
import { ChipRow } from './filters.tsx';

const icons: Record<VehicleType, ComponentType> = {
  MOTOR: TwoWheeler,
  CAR_SMALL: DirectionsCar,
  CAR_BIG: AirportShuttle,
  OTHER: Commute,
};

interface VehicleTypePickerProps {
  type: VehicleType | null;
  onChanged: (type: VehicleType) => void;
}

export function VehicleTypePicker({ type, onChanged }: VehicleTypePickerProps) {
  return (
    <ChipRow>
      {(Object.keys(icons) as VehicleType[]).map((code) => {
        const Icon = icons[code];
        return (
          <Chip
            key={code}
            data-testid={`vehicle-type-${code}`}
            icon={<Icon />}
            label={vehicleTypeLabels[code]}
            color={code === type ? 'primary' : 'default'}
            aria-pressed={code === type}
            onClick={() => onChanged(code)}
            sx={{ height: 48, px: 0.75, borderRadius: 6, fontSize: 16, '& .MuiChip-icon': { fontSize: 22 } }}
          />
        );
      })}
    </ChipRow>
  );
}
