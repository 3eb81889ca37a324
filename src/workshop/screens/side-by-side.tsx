import Box from '@mui/material/Box';
import type { ReactNode } from 'react';

interface SideBySideProps {
  /** What each of them needs at least. */
  least?: string;
  children: ReactNode;
}

/** Two fields in a row, or one below the other where they or large letters need the room. */
export const SideBySide = ({ least = '9rem', children }: SideBySideProps) => (
  <Box sx={{ display: 'flex', flexWrap: 'wrap', columnGap: 1, rowGap: 2, '& > *': { flex: `1 1 ${least}` } }}>
    {children}
  </Box>
);
