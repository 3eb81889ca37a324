import TextField, { type TextFieldProps } from '@mui/material/TextField';
import { type DayKey, localDateOf, longDateText } from '../core/dates.ts';
import { daysAfter, nowIso } from '../core/time.ts';

export interface DayLimits {
  first: DayKey;
  last: DayKey;
}

export const isWithin = (day: DayKey, { first, last }: DayLimits): boolean => day >= first && day <= last;

/** From today until so many days later. */
export function comingDays(count: number): DayLimits {
  const now = nowIso();
  return { first: localDateOf(now), last: localDateOf(daysAfter(now, count)) };
}

interface DayFieldProps extends Pick<TextFieldProps, 'label' | 'onChange' | 'error' | 'helperText'> {
  /** Empty while none is chosen. */
  value: DayKey;
  limits: DayLimits;
  id?: string;
}

/** The browser's own field; Android opens its calendar for it. */
export const DayField = ({ limits, id, value, helperText, ...props }: DayFieldProps) => (
  <TextField
    type="date"
    value={value}
    {...props}
    // A phone set to English writes the month first.
    helperText={helperText ?? (value ? longDateText(value) : ' ')}
    slotProps={{
      inputLabel: { shrink: true },
      htmlInput: { min: limits.first, max: limits.last, 'data-testid': id },
    }}
  />
);
