import TextField, { type TextFieldProps } from '@mui/material/TextField';
import { writeCapitals } from '../../screen_pieces/fields.tsx';

/** What tells this device's document numbers from those of the store's other devices. */
export const DeviceCodeField = ({ onChange, ...props }: Omit<TextFieldProps, 'slotProps'>) => (
  <TextField
    label="Kode perangkat"
    {...props}
    onChange={(event) => {
      writeCapitals(event.target);
      onChange?.(event);
    }}
    slotProps={{
      htmlInput: { autoCapitalize: 'characters', autoComplete: 'off', autoCorrect: 'off', spellCheck: false },
    }}
  />
);
