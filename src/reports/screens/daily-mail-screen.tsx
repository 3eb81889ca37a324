import Send from '@mui/icons-material/SendOutlined';
import Alert from '@mui/material/Alert';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, SectionHeader } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { call } from '../../screen_pieces/call.ts';
import { SwitchRow } from '../../screen_pieces/fields.tsx';
import { SaveButton } from '../../screen_pieces/save-button.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { useServerRead } from '../../screen_pieces/use-server-read.ts';
import { ManagedSettings, ManagersOnlyNote } from '../../store/screens/managers-only.tsx';
import type { DailyEmailSettings } from '../daily-mail-settings.ts';
import { ReportCard } from './report-card.tsx';

/** To whom yesterday's figures go each morning. */
export function DailyMailScreen() {
  const page = useRead(call.reports.loadDailyEmailPage);
  return (
    <Screen title="Laporan harian">
      {page && (
        <MaxWidthContainer>
          <ManagersOnlyNote />
          <DailyMailForm settings={page.settings} />
          <SectionHeader title="Contoh isi e-mail" />
          <ReportCard title={page.example.subject}>
            <Typography variant="body2" sx={{ whiteSpace: 'pre-line', userSelect: 'text' }}>
              {page.example.body}
            </Typography>
          </ReportCard>
        </MaxWidthContainer>
      )}
    </Screen>
  );
}

function DailyMailForm({ settings }: { settings: DailyEmailSettings }) {
  const known = { enabled: settings.enabled, to: settings.to ?? '' };
  const mayChange = useMay('settings.manage');
  const form = useForm(
    known,
    async ({ enabled, to }) => {
      await call.reports.saveDailyEmailSettings(enabled, to);
      form.forget(['enabled', 'to']);
    },
    { savedText: 'Pengaturan laporan harian disimpan' },
  );
  const { enabled, to } = form.values;
  const isChanged = enabled !== known.enabled || to.trim() !== known.to;
  const { answer: canGoOut, failure, askAgain } = useServerRead(call.reports.checkMailCanGoOut);
  const sample = useAction(call.reports.sendSampleDailyReport, `Contoh laporan dikirim ke ${to.trim()}`);
  return (
    <Stack ref={form.ref} sx={{ gap: 2 }}>
      <Typography>
        Setiap pagi mulai jam 06:00, HP ini mengirim ringkasan hari kemarin ke e-mail: omzet, transaksi, pembayaran, kas
        & selisih, pengeluaran, order, dan produk terlaris. Terkirim saat aplikasi dibuka; bila HP mati atau tanpa
        internet, dikirim saat aplikasi dibuka lagi. Nyalakan di satu perangkat saja.
      </Typography>
      {failure && (
        <Alert
          severity="info"
          action={
            <Button color="inherit" onClick={askAgain}>
              Coba lagi
            </Button>
          }
        >
          {failure}
        </Alert>
      )}
      <ManagedSettings>
        <Stack sx={{ gap: 2 }}>
          <SwitchRow
            label="Kirim laporan harian otomatis"
            checked={enabled}
            disabled={!canGoOut && !known.enabled}
            onChange={(isOn) => form.change({ enabled: isOn })}
          />
          <TextField
            label="Kirim ke e-mail"
            type="email"
            placeholder="nama@contoh.com"
            {...form.field('to', 'Bisa e-mail pemilik atau orang kepercayaan.')}
          />
        </Stack>
      </ManagedSettings>
      <LastMail settings={settings} />
      {mayChange && (
        <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', gap: 1, justifyContent: 'flex-end' }}>
          <Button
            startIcon={<Send />}
            disabled={isChanged || settings.to === null || sample.busy}
            onClick={() => sample.run()}
          >
            Kirim contoh sekarang
          </Button>
          <SaveButton busy={form.busy} disabled={!isChanged} onClick={() => form.submit()}>
            Simpan
          </SaveButton>
        </Stack>
      )}
    </Stack>
  );
}

function LastMail({ settings: { lastSentAt, lastSentFor, lastError } }: { settings: DailyEmailSettings }) {
  const about = lastSentFor === null ? '' : ` (laporan ${lastSentFor})`;
  return (
    <div>
      <Typography color="textSecondary">
        {lastSentAt === null
          ? 'Belum pernah terkirim.'
          : `Terakhir terkirim: ${formatDayMonthTime(lastSentAt)}${about}`}
      </Typography>
      {lastError !== null && (
        <Typography color="error">
          Percobaan terakhir gagal: {lastError.replace(/\.$/, '')} — dicoba lagi tiap jam.
        </Typography>
      )}
    </div>
  );
}
