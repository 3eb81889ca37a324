import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import { useClose } from 'kovani_mobile_ui';
import type { ReactNode } from 'react';
import { useEnterKey } from './use-enter-key.ts';

interface DoneSheetProps {
  title: string;
  /** The buttons that hand over its paper. */
  actions?: ReactNode;
  /** The stable key of the button that ends it. */
  doneId?: string;
  /** The figures that matter now. */
  children: ReactNode;
}

/** Says that a document is saved, while its customer is still there. */
export function DoneSheet({ title, actions, doneId, children }: DoneSheetProps) {
  const close = useClose();
  const done = useEnterKey();
  return (
    <>
      <DialogTitle>{title}</DialogTitle>
      <DialogContent>{children}</DialogContent>
      <DialogActions sx={{ p: 2, '& > *': { flexGrow: 1 } }}>
        {actions}
        <Button ref={done} variant="contained" data-testid={doneId} onClick={() => close()}>
          Selesai
        </Button>
      </DialogActions>
    </>
  );
}
