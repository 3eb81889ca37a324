import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import Stack from '@mui/material/Stack';
import { useClose } from 'kovani_mobile_ui';
import type { ReactNode } from 'react';

interface PickerDialogProps {
  title: string;
  /** False while what was chosen can't be used. */
  isReady: boolean;
  onConfirm: () => void;
  children: ReactNode;
}

/** Asks for a date or a time; `onConfirm` closes it with the answer. */
export function PickerDialog({ title, isReady, onConfirm, children }: PickerDialogProps) {
  const close = useClose();
  return (
    <>
      <DialogTitle>{title}</DialogTitle>
      <DialogContent>
        <Stack sx={{ gap: 2, pt: 1 }}>{children}</Stack>
      </DialogContent>
      <DialogActions>
        <Button onClick={() => close()}>Batal</Button>
        <Button variant="contained" disabled={!isReady} onClick={onConfirm}>
          Pakai
        </Button>
      </DialogActions>
    </>
  );
}
