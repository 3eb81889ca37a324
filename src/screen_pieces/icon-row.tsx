import Box from '@mui/material/Box';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { largeLetters } from 'kovani_mobile_ui';
import type { ReactElement, ReactNode } from 'react';
import { TextAndAmount } from './list-row.tsx';

interface IconRowProps {
  icon: ReactElement;
  /** The stable key of the row. */
  id?: string;
  /** Cuts a longer text, where each row has its place. */
  oneLine?: boolean;
  /** What can be done with it, such as calling a number. */
  actions?: ReactNode;
  children: string;
}

/** One fact about somebody; the icon says what it is. */
export const IconRow = ({ icon, id, oneLine = false, actions, children }: IconRowProps) => (
  <Stack direction="row" data-testid={id} sx={{ gap: 1.5, alignItems: 'center', color: 'text.secondary' }}>
    {icon}
    {/* Icons end where the amounts below them do, and not their buttons. */}
    <TextAndAmount amount={actions && <Box sx={{ mr: -1.5 }}>{actions}</Box>}>
      <Typography
        color="textPrimary"
        noWrap={oneLine}
        sx={oneLine ? { [largeLetters]: { whiteSpace: 'normal' } } : { whiteSpace: 'pre-line' }}
      >
        {children}
      </Typography>
    </TextAndAmount>
  </Stack>
);
