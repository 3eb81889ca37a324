import Zip from '@mui/icons-material/FolderZipOutlined';
import { call } from '../../screen_pieces/call.ts';
import { useShareFile } from '../../screen_pieces/use-share-file.ts';
import { WorkProgress } from '../../screen_pieces/work-progress.tsx';
import { DataTile } from './data-tile.tsx';

/** The data as files that other programs read. */
export function ExportAllTile() {
  const { run, busy, progress } = useShareFile(call.dataIo.exportAllData);
  return (
    <>
      <DataTile
        id="export-all"
        icon={Zip}
        title="Ekspor ke Excel (.zip)"
        details="Pelanggan, produk, stok, penjualan, order, kendaraan, persetujuan estimasi, daftar foto (tanpa file), pengeluaran, piutang, dan salinan semua tabel. PIN tidak ikut. Untuk pindah HP, pakai backup."
        disabled={busy}
        onClick={() => run()}
      />
      <WorkProgress progress={progress} />
    </>
  );
}
