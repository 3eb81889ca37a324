import MenuItem from '@mui/material/MenuItem';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';

interface SelectFieldProps<Id extends string | null> {
  label: string;
  /** What isn't among the options leaves the field blank, until something is chosen. */
  value: Id | null;
  /** One of them may stand for none, with the id null. */
  options: readonly { id: Id; name: string }[];
  onChange: (id: Id) => void;
  /** The field's stable key. */
  id?: string;
}

export function SelectField<Id extends string | null>(props: SelectFieldProps<Id>) {
  const { label, value, options, onChange, id: key } = props;
  const chosen = options.findIndex(({ id }) => id === value);
  return (
    <TextField
      select
      label={label}
      value={chosen === -1 ? '' : chosen}
      onChange={(event) => {
        const option = options[Number(event.target.value)];
        if (option) onChange(option.id);
      }}
      slotProps={{ htmlInput: { 'data-testid': key } }}
    >
      {options.map(({ id, name }, index) => (
        <MenuItem key={id} value={index}>
          <Typography noWrap>{name}</Typography>
        </MenuItem>
      ))}
    </TextField>
  );
}
