import Alert from '@mui/material/Alert';
import AlertTitle from '@mui/material/AlertTitle';
import Button from '@mui/material/Button';
import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { shortDateText } from '../../core/dates.ts';
import { useShareBackup } from '../../data_io/screens/share-backup.tsx';
import { keepStorage } from '../../platform/browser/persistent-storage.ts';
import { call } from '../../screen_pieces/call.ts';
import { useLongAction } from '../../screen_pieces/use-long-action.ts';

/** Whether a full phone could throw the shop's books away. Some browsers ask their user first: nothing waits for that. */
export function useIsStorageAtRisk(): boolean {
  const { data: isKept } = useQuery({
    queryKey: ['keepStorage'],
    queryFn: keepStorage,
    // Coming back to the home menu, everything stands where it stood.
    placeholderData: keepPreviousData,
  });
  return isKept === false;
}

/** Tells the owner what prevents it. A lost phone takes the store along all the same. */
export const StorageNotice = () => (
  <Alert severity="warning" data-testid="storage-notice">
    <AlertTitle>Pasang aplikasi supaya data tidak terhapus</AlertTitle>
    Selama dibuka sebagai halaman web, data bisa terhapus saat penyimpanan HP penuh. Buka menu Chrome, pilih "Tambahkan
    ke layar utama", lalu buka Kovani Bengkel dari sana.
  </Alert>
);

/** Ends once a fresh backup has left the phone. */
export function OnlyHereNotice({ since }: { since: string }) {
  const making = useLongAction(call.dataIo.makeBackup);
  const sharing = useShareBackup(false);
  const send = async () => {
    const name = await making.run();
    if (name) await sharing.run(name);
  };
  return (
    <Alert severity="warning" data-testid="only-here-notice">
      <AlertTitle>Data toko hanya ada di HP ini</AlertTitle>
      Bila HP hilang atau rusak, semua sejak {shortDateText(new Date(since))} ikut hilang. Bagikan file backup ke Google
      Drive / WhatsApp secara rutin.
      <Button
        color="inherit"
        variant="outlined"
        sx={{ display: 'flex', mt: 1 }}
        disabled={making.busy || sharing.busy}
        onClick={send}
      >
        {making.busy ? 'Membuat backup…' : 'Bagikan backup'}
      </Button>
    </Alert>
  );
}
