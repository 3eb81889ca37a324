import TextField, { type TextFieldProps } from '@mui/material/TextField';
import { longDateText, timeText, ymdText } from '../core/dates.ts';

interface DateTimeFieldProps extends Pick<TextFieldProps, 'label' | 'onChange' | 'error' | 'helperText'> {
  /** Local time, as `dateTimeFieldText` gives it; empty while none is chosen. */
  value: string;
  first: Date;
  last: Date;
}

/** The browser's own field; Android opens its calendar and then its clock for it. */
export const DateTimeField = ({ first, last, value, helperText, ...props }: DateTimeFieldProps) => (
  <TextField
    type="datetime-local"
    value={value}
    {...props}
    // A phone set to English writes the month first.
    helperText={helperText ?? (value ? longDateText(value) : ' ')}
    slotProps={{
      inputLabel: { shrink: true },
      // A day and its time have one line, in a dialog too.
      htmlInput: {
        min: dateTimeFieldText(first),
        max: dateTimeFieldText(last),
        style: { fontSize: 'min(1rem, 18px)' },
      },
    }}
  />
);

/** "2026-01-05T09:07" */
export const dateTimeFieldText = (time: Date): string => `${ymdText(time)}T${timeText(time)}`;
