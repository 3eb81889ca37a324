import Update from '@mui/icons-material/SystemUpdateAlt';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { shortDateText } from '../../core/dates.ts';
import { ProgressLine } from '../../screen_pieces/progress-line.tsx';
import { isReadyToInstall, type UpdateState } from '../update-controller.ts';
import { updates } from './app-updates.ts';
import { InstallPermissionPanel } from './install-permission-panel.tsx';
import { megabytesText } from './megabytes-text.ts';

/** The version on offer, and how far it has come; nothing while there is none. */
export function UpdateCard(state: UpdateState) {
  const { decision, phase } = state;
  if (!decision?.file || decision.kind === 'none') return null;
  const { kind, feed, file, signerWarning } = decision;
  return (
    <Card sx={{ p: 2 }}>
      <Stack sx={{ gap: 1.5 }}>
        <div>
          <Typography component="h2" variant="h6">
            Versi {feed.version} tersedia
          </Typography>
          <Typography color="textSecondary">
            {[megabytesText(file.size), releaseDay(feed.releaseDate)].filter(Boolean).join(' · ')}
          </Typography>
        </div>
        {kind === 'forced' && (
          <Typography color="error">Wajib diperbarui: versi di HP ini sudah tidak didukung.</Typography>
        )}
        {feed.notes && <Typography sx={{ whiteSpace: 'pre-line' }}>{feed.notes}</Typography>}
        <Stack ref={phase === 'idle' || phase === 'checking' ? null : showFully} sx={{ gap: 1.5 }}>
          <UpdateSteps {...state} />
        </Stack>
        {signerWarning !== null && <Typography color="error">{signerWarning}</Typography>}
      </Stack>
    </Card>
  );
}

/** Once, as it comes: who then scrolls up to read isn't taken back. */
export const showFully = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' });

function releaseDay(releaseDate: string | null): string {
  const day = new Date(releaseDate ?? '');
  return Number.isNaN(day.getTime()) ? '' : shortDateText(day);
}

function UpdateSteps(state: UpdateState) {
  const { phase, received, total, decision, error } = state;
  switch (phase) {
    case 'downloading':
      return (
        <>
          <ProgressLine
            progress={{
              done: received,
              total,
              text: `Mengunduh ${megabytesText(received)} dari ${megabytesText(total)}`,
            }}
          />
          <Button variant="outlined" onClick={() => updates.cancelDownload()}>
            Batal
          </Button>
        </>
      );
    case 'verifying':
      return <ProgressLine progress={{ done: 0, total: 0, text: 'Memeriksa file…' }} />;
    case 'needPermission':
      return <InstallPermissionPanel />;
    case 'installing':
      return (
        <ProgressLine
          progress={{
            done: 0,
            total: 0,
            text: 'Membuat backup, lalu memasang versi baru. Aplikasi akan tertutup sebentar dan terbuka lagi sendiri.',
          }}
        />
      );
    default: {
      const isReady = isReadyToInstall(state);
      return (
        <Button
          variant="contained"
          startIcon={<Update />}
          data-testid="update-start"
          disabled={phase !== 'idle' || decision?.signerWarning !== null}
          onClick={() => (isReady ? updates.installDownloaded() : updates.downloadUpdate())}
        >
          {isReady ? 'Pasang' : error === null ? 'Unduh & pasang' : 'Coba lagi'}
        </Button>
      );
    }
  }
}
