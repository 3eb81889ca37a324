import MenuItem from '@mui/material/MenuItem';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import type { UnitChoice } from '../product-editor.ts';

interface SelectFieldProps {
  label: string;
  /** Makes "none of them" a choice, the first one. */
  emptyLabel?: string;
  value: string | null;
  options: readonly { id: string; name: string }[];
  onChange: (id: string | null) => void;
}

export function SelectField({ label, emptyLabel, value, options, onChange }: SelectFieldProps) {
  const isChoice = value === null || options.some(({ id }) => id === value);
  return (
    <TextField
      select
      label={label}
      value={value ?? ''}
      onChange={(event) => onChange(event.target.value || null)}
      slotProps={emptyLabel ? { select: { displayEmpty: true }, inputLabel: { shrink: true } } : undefined}
    >
      {emptyLabel && <MenuItem value="">{emptyLabel}</MenuItem>}
      {options.map(({ id, name }) => (
        <MenuItem key={id} value={id}>
          <Typography noWrap>{name}</Typography>
        </MenuItem>
      ))}
      {/* What was deleted since it was chosen leaves the field blank, until something else is chosen. */}
      {!isChoice && <MenuItem value={value} sx={{ display: 'none' }} />}
    </TextField>
  );
}

interface UnitFieldProps extends Pick<SelectFieldProps, 'value' | 'onChange'> {
  units: readonly UnitChoice[];
}

export const UnitField = ({ units, ...field }: UnitFieldProps) => (
  <SelectField
    label="Satuan"
    options={units.map(({ id, name, code }) => ({ id, name: `${name} (${code})` }))}
    {...field}
  />
);
