/*
 * Draws a card with a large revenue amount, an optional note beside it and a wrapping line of
 * smaller figures below. It calculates nothing: all amounts arrive as finished text.
 * `isOfAllOutlets` changes two places together, the heading and the first figure, so that the
 * wider total and the narrower figures aren't mistaken for each other.
 */
import Box from '@mui/material/Box';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { largeLetters } from 'kovani_mobile_ui';
import { OneLine } from './one-line.tsx';

interface RevenueCardProps {
  id: string;
  title: string;
  amount: string;
  /** Said where the other figures are those of one outlet. */
  isOfAllOutlets: boolean;
  /** What the amount leaves out. It comes and goes, so it takes no line of its own: nothing below moves under a finger. */
  note?: string | null;
  /**
   * The order counts: with `isOfAllOutlets`, the first one carries "Di sini: " for the whole line.
   * Labels serve as React keys, so they must differ. An empty list draws no line at all.
   */
  figures: readonly { label: string; value: string }[];
}

export function RevenueCard({ id, title, amount, isOfAllOutlets, note, figures }: RevenueCardProps) {
  return (
    <Box
      data-testid={id}
      sx={{ px: 2, py: 1.5, borderRadius: '16px', color: 'secondary.onContainer', bgcolor: 'secondary.container' }}
    >
      <Typography variant="body2">
        <strong>{title}</strong> · Omzet (setelah retur){isOfAllOutlets && ' · semua cabang'}
      </Typography>
      <Stack
        direction="row"
        sx={{ alignItems: 'center', columnGap: 1, minHeight: 39, [largeLetters]: { display: 'block' } }}
      >
        <Box sx={{ flexGrow: 1 }}>
          <OneLine text={amount} size={30} />
        </Box>
        {note && (
          <Typography variant="caption" component="p" sx={{ maxWidth: '7.5rem', lineHeight: 1.4 }}>
            {note}
          </Typography>
        )}
      </Stack>
      {figures.length > 0 && (
        <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', columnGap: 2 }}>
          {figures.map(({ label, value }, index) => (
            <Typography key={label} variant="body2">
              {isOfAllOutlets && index === 0 && 'Di sini: '}
              {label} <strong>{value}</strong>
            </Typography>
          ))}
        </Stack>
      )}
    </Box>
  );
}
