import Typography from '@mui/material/Typography';

/** Stands where a list would be, in the middle of the column that it is in. */
export const CenteredNotice = ({ children }: { children: string }) => (
  <Typography color="textSecondary" sx={{ m: 'auto', p: 3, textAlign: 'center' }}>
    {children}
  </Typography>
);
