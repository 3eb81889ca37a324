import Box from '@mui/material/Box';
import type { ReactNode } from 'react';

/** Two fields in a row, or one below the other where large letters need the room. */
export const SideBySide = ({ children }: { children: ReactNode }) => (
  <Box sx={{ display: 'flex', flexWrap: 'wrap', columnGap: 1, rowGap: 2, '& > *': { flex: '1 1 9rem' } }}>
    {children}
  </Box>
);
