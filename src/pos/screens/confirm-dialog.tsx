/*
 * Asks a question with two answers and returns the choice through useClose: the highlighted button
 * gives true and "Batal" gives false. The caller words the title and the confirming button, and
 * acts on the answer itself.
 */
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogContentText from '@mui/material/DialogContentText';
import DialogTitle from '@mui/material/DialogTitle';
import { useClose } from 'kovani_mobile_ui';

interface ConfirmDialogProps {
  title: string;
  /**
   * Left out or empty, it takes the whole content block away with it.
   */
  text?: string;
  confirmLabel: string;
}

/** Closes with true to go on. */
export function ConfirmDialog({ title, text, confirmLabel }: ConfirmDialogProps) {
  const close = useClose<boolean>();
  return (
    <>
      <DialogTitle>{title}</DialogTitle>
      {text && (
        <DialogContent>
          <DialogContentText>{text}</DialogContentText>
        </DialogContent>
      )}
      <DialogActions>
        <Button onClick={() => close(false)}>Batal</Button>
        <Button variant="contained" onClick={() => close(true)}>
          {confirmLabel}
        </Button>
      </DialogActions>
    </>
  );
}
