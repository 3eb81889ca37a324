import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogContentText from '@mui/material/DialogContentText';
import DialogTitle from '@mui/material/DialogTitle';
import { useClose } from 'kovani_mobile_ui';

interface TextDialogProps {
  title: string;
  text: string;
  /** What to do with it. */
  hint: string;
}

/** Shows a message for somebody whom no chat can reach: to be read out, or copied. */
export function TextDialog({ title, text, hint }: TextDialogProps) {
  const close = useClose();
  return (
    <>
      <DialogTitle>{title}</DialogTitle>
      <DialogContent>
        <DialogContentText sx={{ whiteSpace: 'pre-line', overflowWrap: 'anywhere', userSelect: 'text' }}>
          {text}
          {'\n\n'}
          {hint}
        </DialogContentText>
      </DialogContent>
      <DialogActions>
        <Button variant="contained" onClick={() => close()}>
          Tutup
        </Button>
      </DialogActions>
    </>
  );
}
