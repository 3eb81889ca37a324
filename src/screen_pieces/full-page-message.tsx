import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import type { ReactNode } from 'react';

interface FullPageMessageProps {
  title: string;
  text: string;
  /** What the user can do about it. */
  children?: ReactNode;
}

/** Stands in for a screen that can't be shown. */
export function FullPageMessage({ title, text, children }: FullPageMessageProps) {
  return (
    <Stack
      role="alert"
      sx={{ minHeight: '100%', maxWidth: 520, mx: 'auto', p: 3, gap: 2, justifyContent: 'center', textAlign: 'center' }}
    >
      <Typography component="h1" variant="h6">
        {title}
      </Typography>
      <Typography color="textSecondary" sx={{ overflowWrap: 'anywhere', whiteSpace: 'pre-line' }}>
        {text}
      </Typography>
      {children}
    </Stack>
  );
}
