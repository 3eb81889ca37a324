import Box from '@mui/material/Box';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { OneLine } from './one-line.tsx';

interface RevenueCardProps {
  id: string;
  title: string;
  amount: string;
  /** Said where the other figures are those of one outlet. */
  isOfAllOutlets: boolean;
  figures: readonly { label: string; value: string }[];
}

export function RevenueCard({ id, title, amount, isOfAllOutlets, figures }: RevenueCardProps) {
  return (
    <Box
      data-testid={id}
      sx={{ px: 2, py: 1.5, borderRadius: '16px', color: 'secondary.onContainer', bgcolor: 'secondary.container' }}
    >
      <Typography variant="body2">
        <strong>{title}</strong> · Omzet (setelah retur){isOfAllOutlets && ' · semua cabang'}
      </Typography>
      <OneLine text={amount} size={30} />
      {figures.length > 0 && (
        <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', columnGap: 2 }}>
          {figures.map(({ label, value }) => (
            <Typography key={label} variant="body2">
              {label} <strong>{value}</strong>
            </Typography>
          ))}
        </Stack>
      )}
    </Box>
  );
}
