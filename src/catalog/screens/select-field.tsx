import MenuItem from '@mui/material/MenuItem';
import TextField from '@mui/material/TextField';
import type { UnitChoice } from '../catalog-lookups.ts';

interface SelectFieldProps {
  label: string;
  /** Makes "none of them" a choice, the first one. */
  emptyLabel?: string;
  value: string | null;
  options: readonly { id: string; name: string }[];
  onChange: (id: string | null) => void;
}

export function SelectField({ label, emptyLabel, value, options, onChange }: SelectFieldProps) {
  return (
    <TextField
      select
      label={label}
      // What was deleted since it was chosen is no choice any more.
      value={options.some(({ id }) => id === value) ? value : ''}
      onChange={(event) => onChange(event.target.value || null)}
      slotProps={emptyLabel ? { select: { displayEmpty: true }, inputLabel: { shrink: true } } : undefined}
    >
      {emptyLabel && <MenuItem value="">{emptyLabel}</MenuItem>}
      {options.map(({ id, name }) => (
        <MenuItem key={id} value={id}>
          {name}
        </MenuItem>
      ))}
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
