import MapIcon from '@mui/icons-material/MapOutlined';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import { parseMapPoint } from '../../core/places/map-point.ts';
import { CurrentLocationButton, GpsAccuracyLine } from '../../screen_pieces/current-location-button.tsx';
import { useLinks } from '../../screen_pieces/use-links.ts';
import { gpsPointEntry, type MapPointEntry, mapPointProblem } from '../map-point-entry.ts';

interface MapPointFieldProps {
  countryCode: string | null;
  value: MapPointEntry;
  onChange: (entry: MapPointEntry) => void;
  /** Says how to get a point, while there is none. */
  hint: string;
  /** Begins the stable keys of the field ("-point"), of its buttons ("-gps", "-check-map") and of its error. */
  id: string;
  error?: boolean;
  helperText?: string;
}

/** Where an outlet is: pasted from a map app, typed, or taken from where the device is. */
export function MapPointField(props: MapPointFieldProps) {
  const { countryCode, value, onChange, hint, id, error, helperText } = props;
  const { text, gps } = value;
  const { openMapPoint } = useLinks();
  const read = parseMapPoint(text, countryCode);
  const note = read.ok ? `✓ Titik terbaca: ${shortDegrees(read.latE6)}, ${shortDegrees(read.lngE6)}` : hint;
  const problem = mapPointProblem(value, countryCode) ?? (error ? helperText : undefined);
  return (
    <Stack sx={{ gap: 1 }}>
      <TextField
        label="Tempel tautan Google Maps atau koordinat"
        placeholder="-6.914744, 107.609810"
        multiline
        maxRows={3}
        value={text}
        onChange={(event) => onChange({ text: event.target.value, gps: null })}
        error={problem !== undefined}
        helperText={problem ? <span data-testid={`${id}-error-location`}>{problem}</span> : note}
        slotProps={{
          // Shortened, the label would hide what can be pasted.
          inputLabel: { shrink: true },
          htmlInput: { 'data-testid': `${id}-point`, autoComplete: 'off' },
          formHelperText: read.ok && !problem ? { sx: { color: 'success.main' } } : undefined,
        }}
      />
      <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', gap: 1 }}>
        <CurrentLocationButton id={`${id}-gps`} picked={gps} onPicked={(point) => onChange(gpsPointEntry(point))} />
        <Button
          startIcon={<MapIcon />}
          data-testid={`${id}-check-map`}
          disabled={!read.ok}
          onClick={() => read.ok && openMapPoint(read)}
        >
          Cek di peta
        </Button>
      </Stack>
      {gps && <GpsAccuracyLine accuracyM={gps.accuracyM} />}
    </Stack>
  );
}

const shortDegrees = (valueE6: number): string => (valueE6 / 1_000_000).toFixed(4);
