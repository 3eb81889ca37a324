import { useQuery } from '@tanstack/react-query';
import { formatBytes } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { SettingRow } from '../../screen_pieces/setting-row.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { PhotoUsage } from '../../service_orders/photos/photo-storage.ts';

/** How much room the photos take, here and on the server. */
export function PhotoStorageTile() {
  const storage = useRead(call.serviceOrders.loadPhotoStorage);
  const usage = useQuery({
    queryKey: [call.serviceOrders.fetchPhotoUsage.name],
    queryFn: () => call.serviceOrders.fetchPhotoUsage(),
    enabled: storage?.isShared === true,
    staleTime: 'static',
    // Without a connection the rest of the row still serves.
    throwOnError: false,
  });
  if (!storage) return null;
  const lines = [
    storage.isShared ? serverText(usage.data, usage.isFetching) : 'Tanpa paket cloud: foto hanya di HP ini.',
    (storage.isFull || usage.data?.warn) &&
      'Ruang foto di server hampir atau sudah penuh. Foto baru tetap tersimpan di HP.',
    'Foto tidak ikut backup file.',
  ];
  return (
    <SettingRow
      id="opt-photo-space"
      title={`Ruang foto · HP ini ${formatBytes(storage.localBytes)}`}
      details={lines.filter(Boolean).join('\n')}
    />
  );
}

function serverText(usage: PhotoUsage | undefined, isReading: boolean): string {
  if (isReading) return 'Membaca ruang di server…';
  if (!usage) return 'Ruang di server belum bisa dibaca (offline).';
  return `Server: ${formatBytes(usage.usedBytes)} dari ${formatBytes(usage.quotaBytes)} (${usage.photos} foto)`;
}
