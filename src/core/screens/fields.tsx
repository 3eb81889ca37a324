/*
 * Text fields for amounts, number plates and PINs. The first two rewrite the input's value in
 * place while the user types and only then pass on the same event, so whoever handles `onChange`
 * reads the finished text from it.
 */
import DirectionsCar from '@mui/icons-material/DirectionsCarOutlined';
import InputAdornment from '@mui/material/InputAdornment';
import TextField, { type TextFieldProps } from '@mui/material/TextField';
import { clampLines } from 'kovani_mobile_ui';
import { moneyFieldText } from '../formats.ts';

/** As a text field, with the stable key on the input itself. Fits `{...field('price')}` of `useFields`. */
type FieldProps = Omit<TextFieldProps, 'type' | 'slotProps'> & { 'data-testid'?: string };

/** Holds the text "1.250.000"; `amountFromField` reads the amount, `amountFieldText` writes one. */
export function MoneyField({ onChange, 'data-testid': id, ...props }: FieldProps) {
  // The test id is taken out of the other props because a TextField would put it on its outer
  // element instead of the input.
  return (
    <TextField
      {...props}
      onChange={(event) => {
        const input = event.target;
        input.value = moneyFieldText(input.value);
        // Reformatting can change the number of characters before the cursor, so its old position
        // means nothing; it goes to the end, even after a change in the middle.
        input.setSelectionRange(input.value.length, input.value.length);
        onChange?.(event);
      }}
      slotProps={{
        input: { startAdornment: <InputAdornment position="start">Rp</InputAdornment> },
        htmlInput: { inputMode: 'numeric', autoComplete: 'off', 'data-testid': id },
        formHelperText: { sx: clampLines(2) },
      }}
    />
  );
}

export function PlateField({ onChange, ...props }: FieldProps) {
  // The placeholder stands before the spread, so a caller can replace it.
  return (
    <TextField
      placeholder="B 1234 XYZ"
      {...props}
      onChange={(event) => {
        const input = event.target;
        // Read before the value is replaced, since assigning a changed value moves the cursor to
        // the end. Upper case keeps the length of plain letters and digits, so the old positions
        // still fit.
        const { selectionStart, selectionEnd } = input;
        input.value = input.value.toUpperCase();
        input.setSelectionRange(selectionStart, selectionEnd);
        onChange?.(event);
      }}
      slotProps={{
        input: {
          sx: { borderRadius: 1 / 3 },
          startAdornment: (
            <InputAdornment position="start">
              <DirectionsCar />
            </InputAdornment>
          ),
        },
        htmlInput: {
          'data-testid': 'plate-field',
          maxLength: 20,
          autoCapitalize: 'characters',
          autoComplete: 'off',
          autoCorrect: 'off',
          spellCheck: false,
          style: { textAlign: 'center', fontWeight: 700, letterSpacing: 2 },
        },
      }}
    />
  );
}

/** Never offered to be remembered: the device is shared. */
export function PinField({ 'data-testid': id, ...props }: FieldProps) {
  // `new-password` asks the browser not to fill in a stored one.
  return (
    <TextField
      {...props}
      type="password"
      slotProps={{ htmlInput: { inputMode: 'numeric', autoComplete: 'new-password', 'data-testid': id } }}
    />
  );
}
