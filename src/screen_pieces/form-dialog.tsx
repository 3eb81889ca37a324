import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import Stack from '@mui/material/Stack';
import { useClose, useStayOpen } from 'kovani_mobile_ui';
import type { ReactNode } from 'react';
import { SaveButton } from './save-button.tsx';
import type { FormFrame } from './use-form.ts';

interface FormDialogProps {
  form: FormFrame;
  title: string;
  submitLabel: string;
  /** The stable key of the submit button. */
  submitId?: string;
  /** Stands on it while the work is going on. */
  busyText?: string;
  cancelLabel?: string;
  /** What is submitted is hard to take back. */
  isDangerous?: boolean;
  /** False while what was entered can't be used. */
  isReady?: boolean;
  /** What can be done instead of filling in the form. */
  otherActions?: ReactNode;
  children: ReactNode;
}

/** Asks for a few things at once. */
export function FormDialog(props: FormDialogProps) {
  const { form, title, submitLabel, submitId, busyText, cancelLabel = 'Batal', isDangerous, isReady = true } = props;
  const { otherActions, children } = props;
  const { ref, busy, submit } = form;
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
        if (isReady && !busy) void submit();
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
          {cancelLabel}
        </Button>
        <SaveButton
          type="submit"
          color={isDangerous ? 'error' : 'primary'}
          busy={busy}
          busyText={busyText}
          data-testid={submitId}
          disabled={!isReady}
        >
          {submitLabel}
        </SaveButton>
      </DialogActions>
    </Stack>
  );
}
