import Clear from '@mui/icons-material/Close';
import Search from '@mui/icons-material/Search';
import IconButton from '@mui/material/IconButton';
import InputAdornment from '@mui/material/InputAdornment';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';

export interface SearchFieldProps {
  /** For a field that stands among others; the hint is then an example. */
  label?: string;
  /** What can be typed: "Cari nama, SKU, atau barcode". */
  hint: string;
  value: string;
  onChange: (text: string) => void;
  id?: string;
  autoFocus?: boolean;
  /** Also a scanned code ends so. */
  onEnter?: () => void;
  /** The screen does more with codes than look for them: `useScanner` gets them here as well. */
  leavesCodes?: boolean;
}

export function SearchField(props: SearchFieldProps) {
  const { label, hint, value, onChange, id, autoFocus, onEnter, leavesCodes = false } = props;
  return (
    <TextField
      size="small"
      label={label}
      autoFocus={autoFocus}
      value={value}
      // What is typed or scanned next looks for something else.
      onFocus={(event) => event.target.select()}
      onKeyDown={(event) => {
        if (event.key !== 'Enter') return;
        const field = event.target as HTMLInputElement;
        field.select();
        onEnter?.();
        // In a longer form, the keyboard's search key would save that.
        if (field.form?.querySelector('[type="submit"]')) event.preventDefault();
      }}
      onChange={(event) => onChange(event.target.value)}
      slotProps={{
        htmlInput: {
          'aria-label': label ?? hint,
          autoComplete: 'off',
          enterKeyHint: 'search',
          'data-testid': id,
          'data-takes-codes': !leavesCodes,
        },
        input: {
          sx: {
            display: 'grid',
            gridTemplateColumns: 'auto minmax(0, 1fr) auto',
            minHeight: 48,
            pr: 0,
            '& > input, & > span': { gridArea: '1 / 2' },
          },
          startAdornment: (
            <InputAdornment position="start">
              <Search />
            </InputAdornment>
          ),
          endAdornment:
            value === '' ? (
              <Hint>{hint}</Hint>
            ) : (
              <IconButton aria-label="Hapus" onClick={() => onChange('')}>
                <Clear />
              </IconButton>
            ),
        },
      }}
    />
  );
}

/** A placeholder has one line, and ends where that does. This one makes the field higher. */
const Hint = ({ children }: { children: string }) => (
  <Typography
    component="span"
    aria-hidden
    color="textSecondary"
    sx={{ py: 0.5, pr: 1, fontSize: 'min(1rem, 24px)', lineHeight: 1.2, pointerEvents: 'none' }}
  >
    {children}
  </Typography>
);
