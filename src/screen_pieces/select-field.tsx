import TextField from '@mui/material/TextField';

interface SelectFieldProps<Id extends string | null> {
  label: string;
  /** What isn't among the options leaves the field blank, until something is chosen. */
  value: Id | null;
  /** One of them may stand for none, with the id null. */
  options: readonly { id: Id; name: string }[];
  onChange: (id: Id) => void;
  /** The field's stable key. */
  id?: string;
  /** Stands in the field while nothing is chosen. */
  placeholder?: string;
  error?: boolean;
  helperText?: string;
  /** The stable key of the line below. */
  lineId?: string;
}

/** The browser's own list: Android's back button closes it, and not the form behind it. */
export function SelectField<Id extends string | null>(props: SelectFieldProps<Id>) {
  const { label, value, options, onChange, id: key, placeholder, helperText, lineId, ...marks } = props;
  const chosen = options.findIndex(({ id }) => id === value);
  return (
    <TextField
      select
      {...marks}
      helperText={helperText && <span data-testid={lineId}>{helperText}</span>}
      label={label}
      value={chosen === -1 ? '' : chosen}
      onChange={(event) => {
        const option = options[Number(event.target.value)];
        if (option) onChange(option.id);
      }}
      slotProps={{
        inputLabel: placeholder ? { shrink: true } : undefined,
        select: { native: true },
        htmlInput: { 'data-testid': key, style: { height: 'auto', whiteSpace: 'normal' } },
      }}
    >
      {chosen === -1 && (
        <option value="" hidden>
          {placeholder}
        </option>
      )}
      {options.map(({ id, name }, index) => (
        <option key={id} value={index}>
          {name}
        </option>
      ))}
    </TextField>
  );
}
