import Clear from '@mui/icons-material/Close';
import Search from '@mui/icons-material/Search';
import IconButton from '@mui/material/IconButton';
import InputAdornment from '@mui/material/InputAdornment';
import TextField from '@mui/material/TextField';

export interface SearchFieldProps {
  /** For a field that stands among others; the hint is then an example. */
  label?: string;
  /** What can be typed: "Cari nama, SKU, atau barcode". */
  hint: string;
  value: string;
  onChange: (text: string) => void;
  id?: string;
  autoFocus?: boolean;
}

export function SearchField({ label, hint, value, onChange, id, autoFocus }: SearchFieldProps) {
  return (
    <TextField
      size="small"
      label={label}
      placeholder={hint}
      autoFocus={autoFocus}
      value={value}
      // What is typed next looks for something else.
      onFocus={(event) => event.target.select()}
      onChange={(event) => onChange(event.target.value)}
      slotProps={{
        htmlInput: { 'aria-label': label ?? hint, autoComplete: 'off', enterKeyHint: 'search', 'data-testid': id },
        input: {
          sx: { height: 48, pr: 0 },
          startAdornment: (
            <InputAdornment position="start">
              <Search />
            </InputAdornment>
          ),
          endAdornment: value !== '' && (
            <IconButton aria-label="Hapus" onClick={() => onChange('')}>
              <Clear />
            </IconButton>
          ),
        },
      }}
    />
  );
}
