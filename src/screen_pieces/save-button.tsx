import Button, { type ButtonProps } from '@mui/material/Button';

interface SaveButtonProps extends ButtonProps {
  busy: boolean;
  busyText?: string;
}

/** The button that a form is filled in for. It rests while the work is going on, and says so. */
export const SaveButton = ({ busy, busyText = 'Menyimpan…', disabled, children, ...props }: SaveButtonProps) => (
  <Button variant="contained" disabled={disabled || busy} {...props}>
    {busy ? busyText : children}
  </Button>
);
