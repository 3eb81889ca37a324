import Search from '@mui/icons-material/Search';
import InputAdornment from '@mui/material/InputAdornment';
import TextField from '@mui/material/TextField';

interface SearchFieldProps {
  /** What can be typed: "Cari nama, SKU, atau barcode". */
  hint: string;
  value: string;
  onChange: (text: string) => void;
  id?: string;
  autoFocus?: boolean;
}

export function SearchField({ hint, value, onChange, id, autoFocus }: SearchFieldProps) {
  return (
    <TextField
      placeholder={hint}
      autoFocus={autoFocus}
      value={value}
      onChange={(event) => onChange(event.target.value)}
      slotProps={{
        htmlInput: {
          type: 'search',
          'aria-label': hint,
          autoComplete: 'off',
          enterKeyHint: 'search',
          'data-testid': id,
        },
        input: {
          startAdornment: (
            <InputAdornment position="start">
              <Search />
            </InputAdornment>
          ),
        },
      }}
    />
  );
}
