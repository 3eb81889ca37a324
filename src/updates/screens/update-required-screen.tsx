import Backup from '@mui/icons-material/BackupOutlined';
import Chat from '@mui/icons-material/ChatOutlined';
import Download from '@mui/icons-material/Download';
import Update from '@mui/icons-material/SystemUpdateAlt';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { useNavigator } from 'kovani_mobile_ui';
import { appIdentity } from '../../core/identity.ts';
import { BackupScreen } from '../../data_io/screens/backup-screen.tsx';
import { useLinks } from '../../screen_pieces/use-links.ts';
import { supportWhatsAppNumber } from '../../support/screens/support-chat.ts';
import { useUpdates } from './app-updates.ts';
import { UpdateScreen } from './update-screen.tsx';

/** Stands in place of the whole app while its version is no longer supported. */
export function UpdateRequiredScreen() {
  const { push } = useNavigator();
  const { openWhatsAppChat } = useLinks();
  const installed = useUpdates((state) => state.installed);
  const feed = useUpdates((state) => state.decision?.feed);
  return (
    <Stack
      component="main"
      sx={{ minHeight: '100dvh', maxWidth: 560, mx: 'auto', p: 3, gap: 2, justifyContent: 'center' }}
    >
      <Stack sx={{ gap: 2, alignItems: 'center', textAlign: 'center' }}>
        <Update color="primary" sx={{ fontSize: 72 }} />
        <Typography component="h1" variant="h5">
          Aplikasi perlu diperbarui
        </Typography>
        <Typography>
          Versi di HP ini ({installed?.versionName ?? appIdentity.version}) sudah tidak didukung. Perbarui ke versi{' '}
          {feed?.version ?? 'terbaru'} agar aplikasi bisa dipakai lagi.
        </Typography>
        <Typography>
          Data di HP tetap aman. Bila ingin, buat backup dulu dan simpan ke Google Drive atau WhatsApp.
        </Typography>
        {feed?.notes && <Typography sx={{ whiteSpace: 'pre-line' }}>{feed.notes}</Typography>}
      </Stack>
      <Button
        variant="contained"
        size="large"
        startIcon={<Download />}
        onClick={() => push(<UpdateScreen startDownload />)}
      >
        Perbarui sekarang
      </Button>
      <Button variant="outlined" startIcon={<Backup />} onClick={() => push(<BackupScreen />)}>
        Backup & bagikan data
      </Button>
      {supportWhatsAppNumber && (
        <Button
          startIcon={<Chat />}
          onClick={() =>
            openWhatsAppChat(supportWhatsAppNumber ?? '', `Halo, aplikasi ${appIdentity.title} saya perlu diperbarui.`)
          }
        >
          Hubungi penjual
        </Button>
      )}
    </Stack>
  );
}
