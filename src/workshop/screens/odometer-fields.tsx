import InputAdornment from '@mui/material/InputAdornment';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import { groupThousands } from '../../core/formats.ts';
import { CheckRow } from '../../screen_pieces/fields.tsx';
import type { Form } from '../../screen_pieces/use-form.ts';
import { isBelowLastReading, type OdometerForm } from '../odometer.ts';

interface OdometerFieldsProps {
  /** The stable key of the reading, with which those of the others begin. */
  id: string;
  label: string;
  form: Form<OdometerForm>;
  /** What the vehicle showed last time. */
  last: number | null;
  hint?: string;
}

/** What an odometer shows, and why that is less than last time. */
export function OdometerFields({ id, label, form, last, hint }: OdometerFieldsProps) {
  const { values } = form;
  const isBelow = isBelowLastReading(values, last);
  const lastText = last === null ? undefined : `KM terakhir ${groupThousands(last)} km`;
  const field = form.field('odometer', hint ?? lastText);
  // Until somebody tries to save it, and reads what to do.
  const isDoubtful = isBelow && !values.odometerIsReset && !field.error;
  return (
    <Stack>
      <TextField
        label={label}
        {...field}
        {...(isDoubtful && { error: true, helperText: belowLast(lastText) })}
        slotProps={{
          input: { endAdornment: <InputAdornment position="end">km</InputAdornment> },
          htmlInput: { inputMode: 'numeric', autoComplete: 'off', 'data-testid': id },
        }}
      />
      {isBelow && <CheckRow id={`${id}-reset`} label="Odometer diganti / rusak" {...form.toggle('odometerIsReset')} />}
      {isBelow && values.odometerIsReset && (
        <TextField
          label="Alasan (wajib)"
          {...form.field('odometerReason')}
          slotProps={{ htmlInput: { 'data-testid': `${id}-reason` } }}
        />
      )}
    </Stack>
  );
}

const belowLast = (last: string | undefined) => (
  <>
    Lebih kecil dari KM terakhir
    <br />
    {last}
  </>
);
