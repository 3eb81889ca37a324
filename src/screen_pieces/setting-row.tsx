import Edit from '@mui/icons-material/EditOutlined';
import ListItem from '@mui/material/ListItem';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import type { ReactNode } from 'react';

interface SettingRowProps {
  title: string;
  details: ReactNode;
  id?: string;
  /** Left out for what is only told. */
  onClick?: () => void;
}

/** A setting that takes more than a switch. */
export function SettingRow({ title, details, id, onClick }: SettingRowProps) {
  const text = <ListItemText primary={title} secondary={details} sx={{ my: 0, whiteSpace: 'pre-line' }} />;
  if (!onClick) {
    return (
      <ListItem disableGutters disablePadding component="div" data-testid={id}>
        {text}
      </ListItem>
    );
  }
  return (
    <ListItemButton disableGutters data-testid={id} onClick={onClick} sx={{ gap: 1, minHeight: 48, py: 0 }}>
      {text}
      <Edit color="action" />
    </ListItemButton>
  );
}
