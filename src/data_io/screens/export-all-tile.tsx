import Download from '@mui/icons-material/FolderZipOutlined';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import { SectionHeader } from 'kovani_mobile_ui';
import { call } from '../../core/screens/call.ts';
import { useShareFile } from '../../core/screens/use-share-file.ts';
import { WorkProgress } from '../../core/screens/work-progress.tsx';

/** The data as files that other programs read. */
export function ExportAllTile() {
  const { run, busy, progress } = useShareFile(call.dataIo.exportAllData);
  return (
    <>
      <SectionHeader title="Ekspor semua data" />
      <ListItemButton disableGutters disabled={busy} data-testid="export-all" onClick={() => run()}>
        <ListItemIcon>
          <Download />
        </ListItemIcon>
        <ListItemText
          primary="Ekspor ke Excel (.zip)"
          secondary="Pelanggan, produk, stok, penjualan, order, kendaraan, persetujuan estimasi, daftar foto (tanpa file), pengeluaran, piutang, dan salinan semua tabel. PIN tidak ikut. Untuk pindah HP, pakai backup."
        />
      </ListItemButton>
      <WorkProgress progress={progress} />
    </>
  );
}
