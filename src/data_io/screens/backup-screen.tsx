import Menu from '@mui/icons-material/MoreVert';
import Save from '@mui/icons-material/SaveOutlined';
import Restore from '@mui/icons-material/SettingsBackupRestore';
import Share from '@mui/icons-material/ShareOutlined';
import Import from '@mui/icons-material/UploadFile';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import List from '@mui/material/List';
import ListItem from '@mui/material/ListItem';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { keptBackups } from '../../core/kept-days.ts';
import type { BackupFile } from '../../platform/backup-files.ts';
import { call } from '../../screen_pieces/call.ts';
import { ChoiceSheet } from '../../screen_pieces/choice-sheet.tsx';
import { useLongAction } from '../../screen_pieces/use-long-action.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { WorkProgress } from '../../screen_pieces/work-progress.tsx';
import type { BackupList } from '../backup/backup-list.ts';
import { backupTimeText } from '../backup/backup-names.ts';
import { ImportScreen } from '../import/screens/import-screen.tsx';
import { DataTile } from './data-tile.tsx';
import { ExportAllTile } from './export-all-tile.tsx';
import { RestoreFromFileButton, useRestore } from './restore-backup.tsx';
import { useShareBackup } from './share-backup.tsx';

/** Copies of the whole store: made here, given away, and brought back. */
export function BackupScreen() {
  const backups = useRead(call.dataIo.loadBackups);
  const { push } = useNavigator();
  const making = useLongAction(call.dataIo.makeBackup, 'Backup dibuat. Filenya baru ada di HP ini.');
  return (
    <Screen title="Backup & ekspor data">
      {backups && (
        <MaxWidthContainer>
          <Typography sx={{ whiteSpace: 'pre-line' }}>{introText(backups)}</Typography>
          <Stack sx={{ gap: 1, mt: 2, '@media (min-width: 520px)': { flexDirection: 'row', '& > *': { flex: 1 } } }}>
            <Button variant="contained" startIcon={<Save />} disabled={making.busy} onClick={() => making.run()}>
              {making.busy ? 'Membuat backup…' : 'Backup sekarang'}
            </Button>
            <RestoreFromFileButton disabled={making.busy} />
          </Stack>
          <WorkProgress progress={making.progress} />
          {!backups.needsApproval && (
            <>
              <SectionHeader title="Ekspor semua data" />
              <ExportAllTile />
            </>
          )}
          {backups.mayImport && (
            <>
              <SectionHeader title="Impor data" />
              <DataTile
                id="import-data"
                icon={Import}
                title="Pindah dari aplikasi lain"
                details="Jasa, sparepart, pelanggan, dan piutang dari Excel atau CSV."
                onClick={() => push(<ImportScreen />)}
              />
            </>
          )}
          {backups.files.length > 0 && <BackupFileList {...backups} />}
        </MaxWidthContainer>
      )}
    </Screen>
  );
}

const introText = ({ hasVehiclePhotos, lastBackupAt }: BackupList): string =>
  [
    `Backup otomatis sekali sehari (${keptBackups.usually} terakhir disimpan di HP). Bagikan file backup ke Google Drive / WhatsApp secara rutin agar data aman bila HP hilang atau rusak.`,
    hasVehiclePhotos && 'Foto kendaraan tidak ikut di file backup.',
    lastBackupAt && `Terakhir: ${formatDayMonthTime(lastBackupAt)}`,
  ]
    .filter(Boolean)
    .join('\n');

function BackupFileList({ files, needsApproval }: BackupList) {
  const { showSheet } = useNavigator();
  const { restore, busy } = useRestore();
  const sharing = useShareBackup(needsApproval);
  const openMenu = async ({ name }: BackupFile) => {
    const wanted = await showSheet<'SHARE' | 'RESTORE'>(
      <ChoiceSheet
        title={name}
        choices={[
          { answer: 'SHARE', icon: Share, label: 'Bagikan file' },
          { answer: 'RESTORE', icon: Restore, label: 'Pulihkan' },
        ]}
      />,
    );
    if (wanted === 'SHARE') await sharing.run(name);
    if (wanted === 'RESTORE') await restore(name);
  };
  return (
    <>
      <SectionHeader title="File backup di HP ini" />
      <List disablePadding>
        {files.map((file) => (
          <ListItem
            key={file.name}
            divider
            secondaryAction={
              <IconButton
                edge="end"
                aria-label={`Menu ${file.name}`}
                disabled={busy || sharing.busy}
                onClick={() => openMenu(file)}
              >
                <Menu />
              </IconButton>
            }
          >
            <ListItemText
              primary={file.name}
              secondary={`${backupTimeText(file.name)} · ${Math.round(file.bytes / 1024)} KB`}
              sx={{ overflowWrap: 'anywhere' }}
            />
          </ListItem>
        ))}
      </List>
    </>
  );
}
