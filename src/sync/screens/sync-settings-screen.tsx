import AddDevice from '@mui/icons-material/AddToHomeScreen';
import CloudOff from '@mui/icons-material/CloudOffOutlined';
import CloudUpload from '@mui/icons-material/CloudUploadOutlined';
import Devices from '@mui/icons-material/DevicesOutlined';
import Key from '@mui/icons-material/KeyOutlined';
import Phone from '@mui/icons-material/PhoneAndroid';
import OtherStore from '@mui/icons-material/StorefrontOutlined';
import Sync from '@mui/icons-material/Sync';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import CardContent from '@mui/material/CardContent';
import CircularProgress from '@mui/material/CircularProgress';
import List from '@mui/material/List';
import ListItem from '@mui/material/ListItem';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { AmountRow, MaxWidthContainer, Screen, useNavigator } from 'kovani_mobile_ui';
import { type ReactElement, useState } from 'react';
import { formatDayMonthTime } from '../../core/dates.ts';
import type { DevicesAnswer } from '../../core/server-api/sync.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { ProgressLine } from '../../screen_pieces/progress-line.tsx';
import { useMay, useSession } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useLongAction } from '../../screen_pieces/use-long-action.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { SyncStatus } from '../sync-run.ts';
import { EnableSyncDialog, type EnableSyncOutcome } from './enable-sync-dialog.tsx';
import { EnterStoreScreen } from './enter-store-screen.tsx';
import { JoinCodeScreen } from './join-code-screen.tsx';
import { LastingCodeScreen } from './lasting-code-screen.tsx';

const title = 'Sinkronisasi';

/** Whether the store is safe on the server, and which devices share it. */
export function SyncSettingsScreen() {
  const status = useRead(call.sync.loadSyncStatus);
  const mayManage = useMay('sync.manage');
  const sync = useLongAction(call.sync.syncNow);
  const { push, showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  if (!status) return <Screen title={title} />;

  const beginSync = async () => {
    const reached = await sync.run();
    if (reached && !reached.lastError) showMessage('Sinkron aktif — data dikirim ke server');
  };
  const enterStore = async (isLost: boolean) => {
    if (await push(<EnterStoreScreen deviceCode={status.deviceCode} isLost={isLost} />)) await beginSync();
  };
  const enable = async () => {
    const outcome = await showDialog<EnableSyncOutcome>(<EnableSyncDialog deviceCode={status.deviceCode} />);
    if (outcome === 'ENABLED') await beginSync();
    if (outcome === 'UNKNOWN_DEVICE') await enterStore(true);
  };
  const isRunning = sync.busy || status.isRunning;
  return (
    <Screen title={title}>
      <MaxWidthContainer>
        <StatusCard status={status} />
        {sync.busy && <ProgressLine progress={sync.progress} />}
        {!status.enabled && mayManage && (
          <>
            <Button
              fullWidth
              variant="contained"
              size="large"
              startIcon={<CloudUpload />}
              onClick={enable}
              sx={{ mt: 2 }}
            >
              Cadangkan ke server
            </Button>
            <Typography variant="body2" sx={{ mt: 1, textAlign: 'center' }}>
              Setelah aktif, HP lain bisa ditambah di sini.
            </Typography>
          </>
        )}
        {status.lastError?.code === 'UNAUTHENTICATED' && mayManage && (
          <Button fullWidth variant="contained" size="large" onClick={() => enterStore(true)} sx={{ mt: 2 }}>
            Masuk lagi ke toko
          </Button>
        )}
        <List disablePadding sx={{ mt: 2 }}>
          {status.enabled && (
            <ActionRow
              icon={isRunning ? <CircularProgress size={24} /> : <Sync />}
              title="Sinkronkan sekarang"
              disabled={isRunning}
              onClick={() => sync.run()}
            />
          )}
          {status.enabled && mayManage && <DeviceActions ownCode={status.deviceCode} />}
          {mayManage && (
            <ActionRow
              icon={<OtherStore />}
              title="Gabung ke toko lain"
              hint="Bila toko di HP ini dibuat karena keliru, atau sudah dicadangkan dari HP lain"
              disabled={isRunning}
              onClick={() => enterStore(false)}
            />
          )}
        </List>
      </MaxWidthContainer>
    </Screen>
  );
}

function StatusCard({ status }: { status: SyncStatus }) {
  const { enabled, deviceCode, pendingCount, lastPushAt, lastPullAt, lastError, lastSkipped } = status;
  const time = (at: string | null) => (at === null ? '-' : formatDayMonthTime(at));
  return (
    <Card>
      <CardContent>
        <AmountRow label="Status" value={enabled ? 'Aktif' : 'Mati'} strong />
        {enabled && (
          <>
            <AmountRow label="Kode perangkat" value={deviceCode ?? '-'} />
            <AmountRow label="Belum terkirim" value={`${pendingCount} perubahan`} />
            <AmountRow label="Terakhir kirim" value={time(lastPushAt)} />
            <AmountRow label="Terakhir terima" value={time(lastPullAt)} />
          </>
        )}
        {lastError && <Typography color="error">{lastError.message}</Typography>}
        {lastSkipped > 0 && <Typography>{lastSkipped} data dilewati karena bentrok (mis. username sama).</Typography>}
      </CardContent>
    </Card>
  );
}

/** What the owner does about the store's devices. */
function DeviceActions({ ownCode }: { ownCode: string | null }) {
  const { push, showDialog } = useNavigator();
  const isOwner = useSession().systemRole === 'OWNER';
  const [devices, setDevices] = useState<DevicesAnswer['list']>([]);
  const load = useAction(async () => setDevices(await call.sync.loadStoreDevices()));
  const remove = useAction(async (deviceCode: string) => {
    const isSure = await showDialog(
      <ConfirmDialog
        title={`Keluarkan ${deviceCode} dari toko?`}
        text={
          'Untuk HP yang hilang, atau milik orang yang sudah berhenti. HP itu tidak bisa lagi mengambil atau mengirim data toko; data yang sudah dikirimnya tetap ada.\n\nBuku toko di HP itu tidak ikut terhapus: reset HP-nya sebelum dijual.\n\nKode gabung dan kode darurat di kertas tidak berlaku lagi. Buat kode darurat baru setelah ini.'
        }
        confirmLabel="Keluarkan"
        isDangerous
      />,
    );
    if (!isSure) return;
    await call.sync.removeStoreDevice(deviceCode);
    setDevices(await call.sync.loadStoreDevices());
  });
  const disable = useAction(async () => {
    const isSure = await showDialog(
      <ConfirmDialog
        title="Matikan sinkron?"
        text="Perubahan berikutnya tidak lagi dicadangkan ke server. Saat dinyalakan lagi, seluruh data dikirim ulang."
        confirmLabel="Matikan"
      />,
    );
    if (isSure) await call.sync.disableSync();
  });
  return (
    <>
      <ActionRow
        icon={<AddDevice />}
        title="Tambah HP ke toko ini"
        hint="Tampilkan kode gabung untuk dipindai HP lain"
        onClick={() => push(<JoinCodeScreen />)}
      />
      <ActionRow icon={<Devices />} title="Perangkat di toko ini" disabled={load.busy} onClick={() => load.run()} />
      {devices.map(({ deviceCode, deviceName, lastPullAt }) => (
        <ListItem key={deviceCode} sx={{ flexWrap: 'wrap' }}>
          <ListItemIcon>
            <Phone />
          </ListItemIcon>
          <ListItemText
            primary={`${deviceCode} · ${deviceCode === ownCode ? 'HP ini' : deviceName}`}
            secondary={`terakhir ${lastPullAt === null ? '-' : formatDayMonthTime(lastPullAt)}`}
          />
          {isOwner && deviceCode !== ownCode && (
            <Button color="error" disabled={remove.busy} sx={{ ml: 'auto' }} onClick={() => remove.run(deviceCode)}>
              Keluarkan {deviceCode}
            </Button>
          )}
        </ListItem>
      ))}
      <ActionRow
        icon={<Key />}
        title="Kode darurat di kertas"
        hint="Membuka toko di HP baru bila semua HP hilang atau rusak"
        onClick={() => push(<LastingCodeScreen />)}
      />
      <ActionRow icon={<CloudOff />} title="Matikan sinkron" disabled={disable.busy} onClick={() => disable.run()} />
    </>
  );
}

interface ActionRowProps {
  icon: ReactElement;
  title: string;
  hint?: string;
  disabled?: boolean;
  onClick: () => void;
}

const ActionRow = ({ icon, title, hint, ...button }: ActionRowProps) => (
  <ListItem disablePadding>
    <ListItemButton {...button}>
      <ListItemIcon>{icon}</ListItemIcon>
      <ListItemText primary={title} secondary={hint} />
    </ListItemButton>
  </ListItem>
);
