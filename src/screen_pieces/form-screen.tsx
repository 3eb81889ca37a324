import type { ButtonProps } from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import { MaxWidthContainer, Screen } from 'kovani_mobile_ui';
import type { ReactNode } from 'react';
import { SaveButton } from './save-button.tsx';
import type { FormFrame } from './use-form.ts';
import { useUnsavedCheck } from './use-unsaved-check.tsx';

interface FormFooterProps {
  form: Pick<FormFrame, 'busy' | 'submit'>;
  submitLabel?: string;
  submitIcon?: ReactNode;
  /** The stable key of the submit button. */
  submitId?: string;
  /** For a button that stands out more than others. */
  submitSx?: ButtonProps['sx'];
  /** False while what was entered can't be used. */
  isReady?: boolean;
  /** Stands above the button. */
  note?: ReactNode;
  maxWidth?: number;
}

interface FormScreenProps extends FormFooterProps {
  form: FormFrame;
  title: string;
  /** The user may look, and finds no button. */
  isReadOnly?: boolean;
  /** The fields, from top to bottom. */
  children: ReactNode;
}

/** Asks for more than fits a dialog. What was filled in isn't left by accident. */
export function FormScreen({ title, isReadOnly = false, children, ...footer }: FormScreenProps) {
  const { form, maxWidth } = footer;
  useUnsavedCheck(form);
  return (
    <Screen title={title} footer={!isReadOnly && <FormFooter {...footer} />}>
      <MaxWidthContainer maxWidth={maxWidth}>
        <Stack ref={form.ref} sx={{ gap: 2 }}>
          {children}
        </Stack>
      </MaxWidthContainer>
    </Screen>
  );
}

/** Keeps the button in sight, however long the form is. Screens that lay out their fields themselves have only this. */
export function FormFooter(props: FormFooterProps) {
  const { form, submitLabel = 'Simpan', submitIcon, submitId, submitSx, isReady = true, note, maxWidth } = props;
  return (
    <MaxWidthContainer maxWidth={maxWidth}>
      <Stack sx={{ gap: 1 }}>
        {note}
        <SaveButton
          size="large"
          startIcon={submitIcon}
          busy={form.busy}
          disabled={!isReady}
          data-testid={submitId}
          onClick={() => form.submit()}
          sx={submitSx}
        >
          {submitLabel}
        </SaveButton>
      </Stack>
    </MaxWidthContainer>
  );
}
