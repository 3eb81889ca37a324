import Avatar from '@mui/material/Avatar';

/** The first letter of somebody's name; grey for who is no longer active. */
export const PersonAvatar = ({ name, active = true }: { name: string; active?: boolean }) => (
  <Avatar sx={active ? { bgcolor: 'secondary.container', color: 'secondary.onContainer' } : undefined}>
    {[...name][0]?.toUpperCase() ?? '?'}
  </Avatar>
);
