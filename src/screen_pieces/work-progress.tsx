import Box from '@mui/material/Box';
import LinearProgress from '@mui/material/LinearProgress';
import Typography from '@mui/material/Typography';
import type { Progress } from '../core/long-work.ts';

/** How far a long piece of work has come; nothing while there is none. */
export function WorkProgress({ progress }: { progress: Progress | null }) {
  if (!progress) return null;
  const { done, total, text } = progress;
  return (
    <Box role="status" sx={{ py: 1 }}>
      <LinearProgress
        variant="determinate"
        value={total > 0 ? (100 * done) / total : 0}
        aria-label={text ?? 'Berjalan'}
      />
      {text && <Typography color="textSecondary">{text}</Typography>}
    </Box>
  );
}
