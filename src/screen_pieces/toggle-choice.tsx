import ToggleButton from '@mui/material/ToggleButton';
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup';
import type { ReactNode } from 'react';
import { MarkedGroup } from './marked-group.tsx';

interface ToggleChoiceProps<Value extends string> {
  options: Readonly<Partial<Record<Value, ReactNode>>>;
  /** Null while none is chosen. */
  value: Value | null;
  onChange: (value: Value) => void;
  /** The stable key; that of each option ends with its value. */
  id?: string;
  disabled?: boolean;
  error?: boolean;
  helperText?: string;
}

/** Two or three things of which one holds, side by side. */
export const ToggleChoice = <Value extends string>(props: ToggleChoiceProps<Value>) => {
  const { options, value, onChange, id, disabled, error, helperText } = props;
  return (
    <MarkedGroup error={error} helperText={helperText}>
      <ToggleButtonGroup
        exclusive
        fullWidth
        color="secondary"
        disabled={disabled}
        data-testid={id}
        value={value}
        // Null is a tap on what is chosen already.
        onChange={(_, chosen: Value | null) => chosen !== null && onChange(chosen)}
      >
        {(Object.keys(options) as Value[]).map((option) => (
          <ToggleButton key={option} value={option} data-testid={id && `${id}-${option}`} sx={{ gap: 1 }}>
            {options[option]}
          </ToggleButton>
        ))}
      </ToggleButtonGroup>
    </MarkedGroup>
  );
};
