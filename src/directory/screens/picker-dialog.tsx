import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import { useClose } from 'kovani_mobile_ui';
import type { ReactNode } from 'react';

interface PickerDialogProps {
  title: string;
  children: ReactNode;
}

/** Stands around what closes the dialog once it is tapped. It keeps its height while the list in it changes. */
export function PickerDialog({ title, children }: PickerDialogProps) {
  const close = useClose();
  return (
    <>
      <DialogTitle>{title}</DialogTitle>
      <DialogContent sx={{ height: '60dvh' }}>
        <Box sx={{ pt: 1 }}>{children}</Box>
      </DialogContent>
      <DialogActions>
        <Button onClick={() => close()}>Batal</Button>
      </DialogActions>
    </>
  );
}
