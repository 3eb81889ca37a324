import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import Stack from '@mui/material/Stack';
import { useClose, useStayOpen } from 'kovani_mobile_ui';
import type { ReactNode, Ref } from 'react';
import { SaveButton } from './save-button.tsx';

interface FormDialogProps {
  title: string;
  submitLabel: string;
  /** The stable key of the submit button. */
  submitId?: string;
  /** False while what was entered can't be used. */
  isReady?: boolean;
  /** True while it is being saved. */
  busy?: boolean;
  /** Closes the dialog with the answer, unless something is wrong with it. */
  onSubmit: () => void;
  /** What can be done instead of filling in the form. */
  otherActions?: ReactNode;
  /** The `form` of `useFields`, which finds what is still wrong. */
  ref?: Ref<HTMLFormElement>;
  children: ReactNode;
}

/** Asks for a few things at once. */
export function FormDialog(props: FormDialogProps) {
  const { title, submitLabel, submitId, isReady = true, busy = false, onSubmit, otherActions, ref, children } = props;
  const close = useClose();
  useStayOpen(busy);
  return (
    <Stack
      component="form"
      ref={ref}
      noValidate
      autoComplete="off"
      onSubmit={(event) => {
        event.preventDefault();
        if (isReady && !busy) onSubmit();
      }}
      sx={{ minHeight: 0 }}
    >
      <DialogTitle>{title}</DialogTitle>
      <DialogContent>
        <Stack sx={{ gap: 2, pt: 1 }}>{children}</Stack>
      </DialogContent>
      <DialogActions>
        {otherActions}
        <Button disabled={busy} onClick={() => close()}>
          Batal
        </Button>
        <SaveButton type="submit" busy={busy} data-testid={submitId} disabled={!isReady}>
          {submitLabel}
        </SaveButton>
      </DialogActions>
    </Stack>
  );
}
