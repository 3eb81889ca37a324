import MyLocation from '@mui/icons-material/MyLocation';
import Button from '@mui/material/Button';
import CircularProgress from '@mui/material/CircularProgress';
import Typography from '@mui/material/Typography';
import type { GpsPoint } from '../core/places/geo-point.ts';
import { gpsAccuracyHint, gpsAccuracyText, isGoodGpsAccuracy } from '../core/places/gps-accuracy.ts';
import { useCurrentLocation } from './use-current-location.tsx';

interface CurrentLocationButtonProps {
  /** The point that this button has given before, while the screen still uses it. */
  picked: GpsPoint | null;
  onPicked: (point: GpsPoint) => void;
  id?: string;
}

/** Takes a place from where the device is. */
export function CurrentLocationButton({ picked, onPicked, id }: CurrentLocationButtonProps) {
  const location = useCurrentLocation();
  const isWeak = picked !== null && !isGoodGpsAccuracy(picked.accuracyM);
  const pick = async () => {
    const point = await location.run();
    if (point) onPicked(point);
  };
  return (
    <Button
      variant="outlined"
      data-testid={id}
      color={isWeak ? 'warning' : 'primary'}
      disabled={location.busy}
      startIcon={location.busy ? <CircularProgress size={18} /> : <MyLocation />}
      onClick={pick}
    >
      {location.busy ? 'Mencari lokasi…' : isWeak ? 'Coba lagi' : 'Pakai lokasi saat ini'}
    </Button>
  );
}

/** Tells how much a point from the device is worth, and how to get a better one. */
export function GpsAccuracyLine({ accuracyM }: Pick<GpsPoint, 'accuracyM'>) {
  return isGoodGpsAccuracy(accuracyM) ? (
    <Typography variant="body2" color="success" data-testid="gps-accuracy">
      Dari GPS · {gpsAccuracyText(accuracyM)}
    </Typography>
  ) : (
    <Typography variant="body2" color="error" data-testid="gps-weak">
      {gpsAccuracyHint(accuracyM)}
    </Typography>
  );
}
