import LinearProgress from '@mui/material/LinearProgress';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import type { Progress } from '../core/long-work.ts';

/** How far long work has come. Where nobody knows how much is to come, the bar only tells that it goes on. */
export function ProgressLine({ progress }: { progress: Progress | null }) {
  const { done, total, text } = progress ?? { done: 0, total: 0 };
  const isMeasured = done < total;
  return (
    <Stack aria-live="polite" sx={{ gap: 0.5, my: 1 }}>
      <LinearProgress
        aria-label={text ?? 'Sedang dikerjakan'}
        {...(isMeasured ? { variant: 'determinate', value: (100 * done) / total } : {})}
      />
      <Typography variant="body2" color="textSecondary" sx={{ minHeight: '1.5em' }}>
        {text}
      </Typography>
    </Stack>
  );
}
