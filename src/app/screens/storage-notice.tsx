import Alert from '@mui/material/Alert';
import AlertTitle from '@mui/material/AlertTitle';
import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { keepStorage } from '../../platform/browser/persistent-storage.ts';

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

/** Tells the owner what prevents it. */
export const StorageNotice = () => (
  <Alert severity="warning" data-testid="storage-notice">
    <AlertTitle>Pasang aplikasi supaya data toko aman</AlertTitle>
    Selama dibuka sebagai halaman web, data bisa terhapus saat penyimpanan HP penuh. Buka menu Chrome, pilih "Tambahkan
    ke layar utama", lalu buka Kovani Bengkel dari sana.
  </Alert>
);
