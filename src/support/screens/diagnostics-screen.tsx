/*
 * Explains which error reports go to the seller, lets them be switched on or off or sent at once,
 * and leads to the support reports. What is stored, such as the setting and the last sending,
 * comes from one read, while the result of a sending by hand lives in the screen's own state.
 * Switching on also sends a report, so the user sees directly whether it works. Without the right
 * `settings.manage` the switch and the send button are disabled, but everything can be read and a
 * problem can still be reported.
 */
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import { fullDateTime } from '../../core/dates.ts';
import { keptDays } from '../../core/kept-days.ts';
import { call } from '../../screen_pieces/call.ts';
import { SwitchRow } from '../../screen_pieces/fields.tsx';
import { ChipRow } from '../../screen_pieces/filters.tsx';
import { SaveButton } from '../../screen_pieces/save-button.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { DeviceReportResult } from '../device-report.ts';
import { TicketListScreen } from './ticket-list-screen.tsx';
import { useReport } from './ticket-screen.tsx';

/** What the app tells its maker by itself, and whether it does. */
export function DiagnosticsScreen() {
  // The switch shows `enabled` from this read and has no state of its own, so it moves only when
  // the page data does.
  const page = useRead(call.support.loadDiagnostics);
  const { push } = useNavigator();
  const report = useReport();
  const mayChange = useMay('settings.manage');
  // Null until something has been sent during this visit. An older result stays in here during the
  // next sending and is merely hidden while `send` is busy.
  const [outcome, setOutcome] = useState<DeviceReportResult | null>(null);
  // A failed sending can come back as a value with status `failed`, so it is kept and shown beside
  // the button like any other result.
  const send = useAction(async () => setOutcome(await call.support.sendHealthReport()));
  const change = useAction(call.support.setTelemetryEnabled);
  // Hooks must run in the same order on every render, so all of them stand above this early
  // return.
  if (!page) return <Screen title="Diagnostik" />;
  const { settings, pendingErrors, example } = page;
  // Null means "never" for `lastSentAt`, which gets a text of its own, and "no failure" for
  // `lastError`, whose row is then left out.
  const { enabled, lastSentAt, lastError } = settings;
  return (
    <Screen title="Diagnostik">
      <MaxWidthContainer>
        <SectionHeader title="Laporan error ke penjual" />
        <Stack sx={{ gap: 1.5 }}>
          <Typography>
            Aplikasi mengirim laporan singkat ke penjual secara otomatis supaya gangguan aplikasi bisa dicek dan
            diperbaiki lebih cepat. Pengaturan ini menyala sejak aplikasi dipasang.
          </Typography>
          <Typography>
            Yang dikirim tiap 15 menit selama aplikasi dibuka: versi aplikasi, versi Android dan model HP, status
            sinkron, ukuran database, waktu backup terakhir, dan ringkasan error (termasuk gangguan printer dan sinkron,
            dengan nama printer).
          </Typography>
          <Typography>
            Data pelanggan, layanan, barang, dan transaksi tidak ikut dikirim. Nama, nomor HP, e-mail, alamat, dan kode
            rahasia yang muncul di pesan error disamarkan di HP ini sebelum dikirim. Penjual menghapus ringkasan error{' '}
            {keptDays.errorSummary} hari setelah error terakhir terjadi.
          </Typography>
          <SwitchRow
            id="diagnostics-switch"
            label="Kirim laporan kesehatan & ringkasan error ke penjual"
            hint={
              mayChange
                ? 'Pemilik atau Admin bisa mematikannya kapan saja di sini.'
                : 'Hanya Pemilik atau Admin yang bisa mengubah pengaturan ini.'
            }
            checked={enabled}
            disabled={!mayChange || change.busy}
            onChange={async (isOn) => {
              // The setting has to be changed before the report goes out, because a report can be
              // turned away as `disabled`.
              await change.run(isOn);
              // Switching off sends nothing.
              if (isOn) await send.run();
            }}
          />
          <Card sx={{ px: 2, py: 1 }}>
            <Fact label="Terakhir terkirim" value={lastSentAt === null ? 'Belum pernah' : fullDateTime(lastSentAt)} />
            <Fact label="Error menunggu dikirim" value={String(pendingErrors)} />
            {lastError !== null && <Fact label="Gagal terakhir" value={lastError} isError />}
            <Fact label="Contoh isi" value={example} />
          </Card>
          <ChipRow>
            <SaveButton
              busy={send.busy}
              busyText="Mengirim…"
              disabled={!mayChange}
              data-testid="diagnostics-send"
              onClick={() => send.run()}
            >
              Kirim sekarang
            </SaveButton>
            {outcome && !send.busy && (
              <Typography
                role="status"
                color={outcome.status === 'failed' ? 'error' : undefined}
                sx={{ alignSelf: 'center' }}
              >
                {outcomeText(outcome)}
              </Typography>
            )}
          </ChipRow>
        </Stack>
        <SectionHeader title="Ada masalah di aplikasi?" />
        <Typography sx={{ mb: 1.5 }}>
          Ceritakan ke tim Kovani. Info teknis di atas bisa ikut terkirim supaya tim tidak perlu bertanya ulang.
        </Typography>
        <ChipRow>
          <Button
            variant="outlined"
            data-testid="diagnostics-support"
            onClick={() => report({ lastScreen: 'diagnostics' })}
          >
            Lapor kendala
          </Button>
          <Button onClick={() => push(<TicketListScreen />)}>Laporan saya</Button>
        </ChipRow>
      </MaxWidthContainer>
    </Screen>
  );
}

/**
 * There is no default case: under strict null checks the compiler then complains when a new status
 * is added without a text.
 */
function outcomeText(outcome: DeviceReportResult): string {
  switch (outcome.status) {
    case 'sent':
      // The count may be 0, which still is a report that has arrived: "Terkirim (0 error)".
      return `Terkirim (${outcome.count} error)`;
    case 'disabled':
      return 'Laporan dimatikan';
    case 'notConnected':
      return 'HP ini belum tersambung ke server.';
    case 'failed':
      // `||` and not `??`, so that an empty message gets the general text too.
      return outcome.message || 'Gagal mengirim';
  }
}

interface FactProps {
  label: string;
  value: string;
  /**
   * Changes only the colour of the value.
   */
  isError?: boolean;
}

/**
 * The label column grows with the user's font size but is at least 150px wide. The value moves
 * below the label when less than 8rem is left for it, and may break anywhere, since the example
 * and error texts can hold long runs without spaces.
 */
const Fact = ({ label, value, isError = false }: FactProps) => (
  <Stack direction="row" sx={{ flexWrap: 'wrap', columnGap: 1, py: 0.5 }}>
    <Typography color="textSecondary" sx={{ width: 'max(150px, 9rem)' }}>
      {label}
    </Typography>
    <Typography color={isError ? 'error' : undefined} sx={{ flex: '1 1 8rem', minWidth: 0, overflowWrap: 'anywhere' }}>
      {value}
    </Typography>
  </Stack>
);
