import Alert from '@mui/material/Alert';
import AlertTitle from '@mui/material/AlertTitle';
import Button from '@mui/material/Button';
import { useNavigator } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { BackupScreen } from './backup-screen.tsx';

/** The daily backup makes itself, so nobody would notice that it has stopped. */
export function BackupNotice({ since }: { since: string }) {
  const { push } = useNavigator();
  return (
    <Alert
      severity="warning"
      data-testid="backup-notice"
      action={
        <Button color="inherit" onClick={() => push(<BackupScreen />)}>
          Buka
        </Button>
      }
    >
      <AlertTitle>Backup otomatis gagal sejak {formatDayMonthTime(since)}</AlertTitle>
      Biasanya penyimpanan HP penuh: kosongkan sedikit, lalu coba "Backup sekarang".
    </Alert>
  );
}
