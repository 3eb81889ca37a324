import Box from '@mui/material/Box';
import Divider from '@mui/material/Divider';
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
      sx={{
        p: 2,
        borderRadius: '16px',
        color: 'secondary.onContainer',
        bgcolor: 'secondary.container',
      }}
    >
      <Typography sx={{ fontWeight: 600 }}>{title}</Typography>
      <Typography variant="body2">Omzet (setelah retur){isOfAllOutlets && ' · semua cabang'}</Typography>
      <OneLine text={amount} size={34} />
      {figures.length > 0 && (
        <Stack
          direction="row"
          sx={{ mt: 1.5, gap: 1.5, alignItems: 'center' }}
          divider={<Divider orientation="vertical" sx={{ height: 36, borderColor: 'currentColor', opacity: 0.4 }} />}
        >
          {figures.map(({ label, value }) => (
            <Box key={label} sx={{ flex: 1, minWidth: 0 }}>
              <Typography noWrap variant="body2">
                {label}
              </Typography>
              <OneLine text={value} size={20} />
            </Box>
          ))}
        </Stack>
      )}
    </Box>
  );
}
