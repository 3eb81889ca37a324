import Box from '@mui/material/Box';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import type { ChangeEvent } from 'react';
import type { SupervisorApproval } from '../core/approval.ts';
import { AppError } from '../core/errors.ts';
import { PinField } from './fields.tsx';
import type { Form } from './use-form.ts';

interface SupervisorApprovalPanelProps {
  /** One sentence: why the user can't do this alone. */
  reason: string;
  form: Form<{ approval: SupervisorApproval }>;
}

/** Stands in a form whose action needs a supervisor. The form sends `completeApproval` of what was typed here. */
export function SupervisorApprovalPanel({ reason, form }: SupervisorApprovalPanelProps) {
  const { approval } = form.values;
  const field = (name: keyof SupervisorApproval) => ({
    value: approval[name],
    onChange: (event: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      form.change({ approval: { ...approval, [name]: event.target.value } }),
    ...form.mark(`approval.${name}`),
  });
  return (
    <Stack sx={{ gap: 1, pt: 1.5 }}>
      <Box>
        <Typography sx={{ fontWeight: 600 }}>Persetujuan supervisor</Typography>
        <Typography color="textSecondary">{reason} Minta supervisor mengisi username dan PIN-nya di sini.</Typography>
      </Box>
      <TextField
        label="Username supervisor"
        {...field('username')}
        slotProps={{
          htmlInput: { autoCapitalize: 'none', autoCorrect: 'off', autoComplete: 'off', spellCheck: false },
        }}
      />
      <PinField label="PIN supervisor" {...field('pin')} />
    </Stack>
  );
}

export const emptyApproval: SupervisorApproval = { username: '', pin: '' };

/** Refuses an approval that lacks something before the action is tried. */
export function completeApproval({ username, pin }: SupervisorApproval): SupervisorApproval {
  const missing = username.trim() === '' ? 'approval.username' : pin === '' && 'approval.pin';
  if (missing) throw new AppError('APPROVAL_REQUIRED', 'Isi username dan PIN supervisor', undefined, missing);
  return { username: username.trim(), pin };
}
