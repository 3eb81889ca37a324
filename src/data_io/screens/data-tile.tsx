import Card from '@mui/material/Card';
import ListItemButton, { type ListItemButtonProps } from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import type { ComponentType } from 'react';

interface DataTileProps extends Pick<ListItemButtonProps, 'disabled' | 'onClick'> {
  id: string;
  icon: ComponentType;
  title: string;
  details: string;
}

/** A way in which data comes or goes. */
export const DataTile = ({ id, icon: Icon, title, details, ...button }: DataTileProps) => (
  <Card>
    <ListItemButton data-testid={id} {...button}>
      <ListItemIcon>
        <Icon />
      </ListItemIcon>
      <ListItemText primary={title} secondary={details} />
    </ListItemButton>
  </Card>
);
