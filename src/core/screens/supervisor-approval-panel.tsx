import Box from '@mui/material/Box';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import type { SupervisorApproval } from '../approval.ts';
import { AppError } from '../errors.ts';
import { PinField } from './fields.tsx';

interface SupervisorApprovalPanelProps {
  /** One sentence: why the user can't do this alone. */
  reason: string;
  approval: SupervisorApproval;
  onChanged: (approval: SupervisorApproval) => void;
}

/** Stands in a dialog whose action needs a supervisor. The dialog sends `completeApproval` of what was typed here. */
export function SupervisorApprovalPanel({ reason, approval, onChanged }: SupervisorApprovalPanelProps) {
  return (
    <Stack sx={{ gap: 1, pt: 1.5 }}>
      <Box>
        <Typography sx={{ fontWeight: 600 }}>Persetujuan supervisor</Typography>
        <Typography color="textSecondary">{reason} Minta supervisor mengisi username dan PIN-nya di sini.</Typography>
      </Box>
      <TextField
        label="Username supervisor"
        value={approval.username}
        onChange={(event) => onChanged({ ...approval, username: event.target.value })}
        slotProps={{
          htmlInput: { autoCapitalize: 'none', autoCorrect: 'off', autoComplete: 'off', spellCheck: false },
        }}
      />
      <PinField
        label="PIN supervisor"
        value={approval.pin}
        onChange={(event) => onChanged({ ...approval, pin: event.target.value })}
      />
    </Stack>
  );
}

export const emptyApproval: SupervisorApproval = { username: '', pin: '' };

/** Refuses an approval that lacks something before the action is tried. */
export function completeApproval({ username, pin }: SupervisorApproval): SupervisorApproval {
  if (username.trim() === '' || pin === '') {
    throw new AppError('APPROVAL_REQUIRED', 'Isi username dan PIN supervisor');
  }
  return { username: username.trim(), pin };
}
