import Box from '@mui/material/Box';
import ListItemButton, { type ListItemButtonProps } from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import type { ReactNode } from 'react';

interface ListRowProps extends Omit<ListItemButtonProps, 'title'> {
  icon: ReactNode;
  title: ReactNode;
  details: string;
  /** Somebody should look at this. */
  alert?: boolean;
  /** What the row comes to: money or a quantity. */
  amount: ReactNode;
}

/** A row of a long list that opens what it names. */
export const ListRow = ({ icon, title, details, alert = false, amount, ...button }: ListRowProps) => (
  <ListItemButton divider sx={{ gap: 1 }} {...button}>
    <ListItemIcon sx={{ minWidth: '2rem' }}>{icon}</ListItemIcon>
    <TextAndAmount amount={amount}>
      <ListItemText
        primary={title}
        secondary={details}
        slotProps={{ secondary: { color: alert ? 'late.main' : undefined } }}
      />
    </TextAndAmount>
  </ListItemButton>
);

interface TextAndAmountProps {
  amount: ReactNode;
  children: ReactNode;
}

/** With large letters on a narrow phone the amount stands below the text. */
export const TextAndAmount = ({ amount, children }: TextAndAmountProps) => (
  <Box sx={{ display: 'flex', flexWrap: 'wrap', alignItems: 'center', flexGrow: 1, minWidth: 0, columnGap: 1 }}>
    <Box sx={{ flex: '1 1 9rem', minWidth: 0, overflowWrap: 'anywhere' }}>{children}</Box>
    <Box sx={{ ml: 'auto', textAlign: 'right', whiteSpace: 'nowrap', fontWeight: 700, '& svg': { display: 'block' } }}>
      {amount}
    </Box>
  </Box>
);
