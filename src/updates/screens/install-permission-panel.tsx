import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { updates } from './app-updates.ts';

/** For devices that ask their user once whether an app may install others. */
export const InstallPermissionPanel = () => (
  <Stack sx={{ gap: 1 }}>
    <Typography sx={{ fontWeight: 700 }}>Izinkan pemasangan dari aplikasi ini</Typography>
    <Typography>
      Sekali saja: tekan "Buka pengaturan", nyalakan "Izinkan dari sumber ini", lalu kembali ke aplikasi. Pemasangan
      lanjut sendiri.
    </Typography>
    <Stack direction="row" useFlexGap sx={{ gap: 1, flexWrap: 'wrap' }}>
      <Button variant="contained" onClick={() => updates.openInstallSettings()}>
        Buka pengaturan
      </Button>
      <Button onClick={() => updates.installDownloaded()}>Sudah, pasang</Button>
    </Stack>
  </Stack>
);
