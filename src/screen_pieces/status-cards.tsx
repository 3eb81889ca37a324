import Box from '@mui/material/Box';
import Card from '@mui/material/Card';
import CardActionArea from '@mui/material/CardActionArea';
import Typography from '@mui/material/Typography';
import type { ComponentType } from 'react';

interface StatusCard {
  /** Also its stable key. */
  id: string;
  label: string;
  value: string;
  icon: ComponentType;
  /** Somebody should look at this. */
  alert?: boolean;
  open: () => void;
}

/** Counters that lead to what they count. */
export function StatusCardGrid({ cards }: { cards: readonly StatusCard[] }) {
  return (
    <Box sx={{ containerType: 'inline-size' }}>
      <Box
        sx={{
          display: 'grid',
          gap: 1,
          gridTemplateColumns: 'repeat(2, 1fr)',
          // In rem: with large letters a phone has room for one beside its count.
          '@container (max-width: 18rem)': { gridTemplateColumns: '1fr' },
          '@container (min-width: 720px)': { gridTemplateColumns: 'repeat(4, 1fr)' },
        }}
      >
        {cards.map(({ id, label, value, icon: Icon, alert = false, open }) => (
          <Card key={id}>
            <CardActionArea
              data-testid={id}
              onClick={open}
              sx={{
                display: 'flex',
                alignItems: 'center',
                gap: 1.25,
                height: '100%',
                minHeight: 72,
                px: 1.5,
                color: alert ? 'late.onContainer' : 'text.secondary',
                backgroundColor: alert ? 'late.container' : undefined,
              }}
            >
              <Icon />
              <Typography variant="body2" sx={{ flexGrow: 1, color: 'text.primary' }}>
                {label}
              </Typography>
              <Typography variant="h6" component="span" sx={{ fontWeight: 700 }}>
                {value}
              </Typography>
            </CardActionArea>
          </Card>
        ))}
      </Box>
    </Box>
  );
}
