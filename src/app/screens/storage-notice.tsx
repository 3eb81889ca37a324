import Alert from '@mui/material/Alert';
import AlertTitle from '@mui/material/AlertTitle';
import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { keepStorage } from '../../platform/browser/persistent-storage.ts';

/** Tells the owner when a full phone could throw the shop's books away, and what prevents it. */
export function StorageNotice() {
  const { data: isKept } = useQuery({
    queryKey: ['keepStorage'],
    queryFn: keepStorage,
    // Coming back to the home menu, everything stands where it stood.
    placeholderData: keepPreviousData,
  });
  if (isKept !== false) return null;
  return (
    <Alert severity="warning" data-testid="storage-notice">
      <AlertTitle>Pasang aplikasi supaya data toko aman</AlertTitle>
      Selama dibuka sebagai halaman web, data bisa terhapus saat penyimpanan HP penuh. Buka menu Chrome, pilih
      "Tambahkan ke layar utama", lalu buka Kovani Bengkel dari sana.
    </Alert>
  );
}
