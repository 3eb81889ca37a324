import { SelectField } from '../../screen_pieces/select-field.tsx';
import type { UnitChoice } from '../product-editor.ts';

interface UnitFieldProps {
  units: readonly UnitChoice[];
  value: string | null;
  onChange: (unitId: string) => void;
  error?: boolean;
  helperText?: string;
}

export const UnitField = ({ units, ...field }: UnitFieldProps) => (
  <SelectField
    label="Satuan"
    options={units.map(({ id, name, code }) => ({ id, name: `${name} (${code})` }))}
    {...field}
  />
);
