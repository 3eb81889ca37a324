import DirectionsCar from '@mui/icons-material/DirectionsCarOutlined';
import Checkbox from '@mui/material/Checkbox';
import FormControlLabel from '@mui/material/FormControlLabel';
import FormHelperText from '@mui/material/FormHelperText';
import InputAdornment from '@mui/material/InputAdornment';
import Radio from '@mui/material/Radio';
import RadioGroup from '@mui/material/RadioGroup';
import Switch from '@mui/material/Switch';
import TextField, { type TextFieldProps } from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { clampLines } from 'kovani_mobile_ui';
import { useRef, useState } from 'react';
import { longestPin, pinRule } from '../core/account-checks.ts';
import { amountFromField, moneyFieldText } from '../core/formats.ts';
import { Parts } from './list-row.tsx';

/** As a text field, with the stable key on the input itself. Fits `{...form.field('price')}` of `useForm`. */
type FieldProps = Omit<TextFieldProps, 'type' | 'slotProps'> & { 'data-testid'?: string };

/** For digits that are no number, such as a barcode or those of an account: a scanner may type them there. */
export const codeInput = { inputMode: 'numeric', autoComplete: 'off', 'data-takes-codes': true } as const;

/** For what only a scanner types, though it may be as slow as a person: no form is saved with it (`useForm`). */
const refused = (problem: string) => ({ error: true, helperText: problem });

/** With its 12 digits no sum of a workshop, but what is left of a barcode. */
const leastScanned = 100_000_000_000;

/** Holds the text "1.250.000"; `amountFromField` reads the amount, `amountFieldText` writes one. */
export function MoneyField({ onChange, 'data-testid': id, ...props }: FieldProps) {
  const [known] = useState(props.value);
  const isScanned = props.value !== known && amountFromField(String(props.value)) >= leastScanned;
  /** It keeps the cursor while somebody looks into another app, and goes on with what is half typed. */
  const isLeftOpen = useRef(false);
  return (
    <TextField
      onFocus={({ target }) => {
        if (!isLeftOpen.current) target.select();
      }}
      onBlur={({ target }) => {
        isLeftOpen.current = target === document.activeElement;
      }}
      {...props}
      {...(isScanned && refused('Ini barcode, bukan nominal'))}
      onChange={(event) => {
        const input = event.target;
        input.value = moneyFieldText(input.value);
        input.setSelectionRange(input.value.length, input.value.length);
        onChange?.(event);
      }}
      slotProps={{
        input: { startAdornment: <InputAdornment position="start">Rp</InputAdornment> },
        htmlInput: { inputMode: 'numeric', autoComplete: 'off', 'data-testid': id, 'data-scanned': isScanned },
        // What somebody has to do next is read whole.
        formHelperText: { sx: props.error ? undefined : clampLines(2) },
      }}
    />
  );
}

/** For what may have a fraction, such as a quantity or a percentage; the unit stands behind the number. */
export function DecimalField({ unit, 'data-testid': id, ...props }: FieldProps & { unit?: string | null }) {
  return (
    <TextField
      onFocus={(event) => event.target.select()}
      {...props}
      slotProps={{
        input: unit ? { endAdornment: <InputAdornment position="end">{unit}</InputAdornment> } : undefined,
        htmlInput: { inputMode: 'decimal', autoComplete: 'off', 'data-testid': id },
      }}
    />
  );
}

/** For a field in capitals, before its change is read. The cursor stays where it was. */
export function writeCapitals(input: HTMLInputElement | HTMLTextAreaElement): void {
  const { selectionStart, selectionEnd } = input;
  input.value = input.value.toUpperCase();
  input.setSelectionRange(selectionStart, selectionEnd);
}

export function PlateField({ onChange, autoFocus, ...props }: FieldProps) {
  return (
    <TextField
      placeholder="B 1234 XYZ"
      {...props}
      onChange={(event) => {
        writeCapitals(event.target);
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
          // The text field's own `autoFocus` would come back here each time a screen over the form closes.
          autoFocus,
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

/** No password field: the browser would offer to remember the PIN, and the device is shared. */
export function PinField({ 'data-testid': id, ...props }: FieldProps) {
  const isScanned = String(props.value).length > longestPin;
  return (
    <TextField
      {...props}
      {...(isScanned && refused(pinRule))}
      slotProps={{
        htmlInput: {
          inputMode: 'numeric',
          autoComplete: 'off',
          style: { WebkitTextSecurity: 'disc' },
          'data-testid': id,
          'data-scanned': isScanned,
        },
      }}
    />
  );
}

/** A ground like that of a field, for what doesn't stand on one already: in a card, a dialog or a list. */
const ownGround = {
  px: 1.75,
  py: 0.5,
  borderRadius: 1,
  bgcolor: 'background.paper',
  '.MuiPaper-root &, .MuiList-root &': { p: 0 },
};

interface OptionProps {
  label: string;
  hint?: string | undefined;
  /** What stands against choosing it. */
  problem?: string | null;
  /** The stable key of the row. */
  id?: string;
}

interface SwitchRowProps extends OptionProps {
  checked: boolean;
  disabled?: boolean;
  onChange: (checked: boolean) => void;
}

export const SwitchRow = ({ label, hint, id, checked, disabled, onChange }: SwitchRowProps) => (
  <FormControlLabel
    data-testid={id}
    disabled={disabled}
    labelPlacement="start"
    label={<HintedLabel label={label} hint={hint} />}
    control={<Switch checked={checked} onChange={(_, isOn) => onChange(isOn)} />}
    sx={{ display: 'flex', minHeight: 48, mx: 0, justifyContent: 'space-between', ...ownGround }}
  />
);

/** One of several things that may be ticked. */
export const CheckRow = ({ label, hint, problem, id, checked, disabled, onChange }: SwitchRowProps) => (
  <FormControlLabel
    data-testid={id}
    disabled={disabled}
    label={<HintedLabel label={label} hint={hint} problem={problem} />}
    control={<Checkbox checked={checked} onChange={(_, isTicked) => onChange(isTicked)} />}
    sx={{ display: 'flex', minHeight: 48, py: 0.75 }}
  />
);

interface RadioRowsProps<Value extends string> {
  label: string;
  options: readonly (OptionProps & { value: Value })[];
  /** Null while none is chosen. */
  value: Value | null;
  onChange: (value: Value) => void;
  error?: boolean;
  helperText?: string;
}

/** Things of which one holds, each with what it means. */
export const RadioRows = <Value extends string>(props: RadioRowsProps<Value>) => {
  const { label, options, value, onChange, error = false, helperText } = props;
  return (
    <RadioGroup aria-label={label} value={value} onChange={(_, chosen) => onChange(chosen as Value)} sx={ownGround}>
      {helperText && (
        // Marked in place of the group, which may be taller than the screen: this is what must come in sight.
        <FormHelperText error={error} aria-invalid={error} tabIndex={-1}>
          {helperText}
        </FormHelperText>
      )}
      {options.map((option) => (
        <FormControlLabel
          key={option.value}
          data-testid={option.id}
          value={option.value}
          label={<HintedLabel {...option} />}
          control={<Radio />}
          sx={{ py: 0.75 }}
        />
      ))}
    </RadioGroup>
  );
};

const HintedLabel = ({ label, hint, problem }: OptionProps) => (
  <>
    {label}
    {hint && (
      <Typography variant="body2" color="textSecondary">
        <Parts text={hint} />
      </Typography>
    )}
    {problem && (
      <Typography variant="body2" color="error">
        {problem}
      </Typography>
    )}
  </>
);
