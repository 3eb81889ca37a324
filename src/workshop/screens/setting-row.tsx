import Edit from '@mui/icons-material/EditOutlined';
import ListItem from '@mui/material/ListItem';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';

interface SettingRowProps {
  title: string;
  details: string;
  id?: string;
  /** Left out for what is only told. */
  onClick?: () => void;
}

/** A setting that takes more than a switch. */
export function SettingRow({ title, details, id, onClick }: SettingRowProps) {
  const text = <ListItemText primary={title} secondary={details} sx={{ whiteSpace: 'pre-line' }} />;
  if (!onClick) {
    return (
      <ListItem disableGutters component="div" data-testid={id}>
        {text}
      </ListItem>
    );
  }
  return (
    <ListItemButton disableGutters data-testid={id} onClick={onClick}>
      {text}
      <Edit color="action" />
    </ListItemButton>
  );
}
