import Alert from '@mui/material/Alert';
import Box from '@mui/material/Box';
import type { ReactNode } from 'react';
import { useMay } from '../../screen_pieces/session.tsx';

/** Says why nothing can be changed on a screen of the store's settings; takes no room for who may. */
export const ManagersOnlyNote = () =>
  useMay('settings.manage') ? null : (
    <Alert severity="info" sx={{ mb: 2 }}>
      Hanya pemilik / admin yang bisa mengubah.
    </Alert>
  );

/** Settings of the store: everybody may read them, and who may change them finds the fields open. */
export const ManagedSettings = ({ children }: { children: ReactNode }) => (
  <Box
    component="fieldset"
    disabled={!useMay('settings.manage')}
    sx={{ m: 0, p: 0, border: 0, minWidth: 0, '&:disabled': { opacity: 0.7, pointerEvents: 'none' } }}
  >
    {children}
  </Box>
);
