import ListItemButton, { type ListItemButtonProps } from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import type { ReactNode } from 'react';

interface ListRowProps extends Omit<ListItemButtonProps, 'title'> {
  icon: ReactNode;
  title: string;
  details: string;
  /** What the row comes to: money or a quantity. */
  amount: ReactNode;
}

/** A row of a long list that opens what it names. */
export const ListRow = ({ icon, title, details, amount, ...button }: ListRowProps) => (
  <ListItemButton divider sx={{ gap: 1 }} {...button}>
    <ListItemIcon sx={{ minWidth: 32 }}>{icon}</ListItemIcon>
    <ListItemText primary={title} secondary={details} sx={{ overflowWrap: 'anywhere' }} />
    <Typography noWrap sx={{ flexShrink: 0, fontWeight: 700 }}>
      {amount}
    </Typography>
  </ListItemButton>
);
