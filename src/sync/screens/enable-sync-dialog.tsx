import Typography from '@mui/material/Typography';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { hasCode } from '../../core/errors.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { DeviceCodeField } from './device-code-field.tsx';

export type EnableSyncOutcome = 'ENABLED' | 'UNKNOWN_DEVICE';

/** Backs the store up to the server from now on, unless its devices share it there and this one has to come back first. */
export function EnableSyncDialog({ deviceCode }: { deviceCode: string | null }) {
  const close = useClose<EnableSyncOutcome>();
  const { showDialog } = useNavigator();
  const form = useForm({ deviceCode: deviceCode ?? 'H1' }, async ({ deviceCode }) => {
    try {
      await call.sync.enableSync(deviceCode);
    } catch (error) {
      if (hasCode(error, 'UNKNOWN_DEVICE')) return close('UNKNOWN_DEVICE');
      if (!hasCode(error, 'TENANT_HAS_DATA')) throw error;
      const mayMerge = await showDialog(
        <ConfirmDialog
          title="Usaha ini sudah punya data"
          text={(error as Error).message}
          confirmLabel="Tetap gabungkan"
          isDangerous
        />,
      );
      if (!mayMerge) return close();
      await call.sync.enableSync(deviceCode, true);
    }
    close('ENABLED');
  });
  return (
    <FormDialog form={form} title="Cadangkan ke server" cancelLabel="Nanti" submitLabel="Aktifkan">
      <Typography>
        Semua data toko di HP ini dikirim ke server dan setelah itu tercadang otomatis. HP lain atau komputer kasir bisa
        bergabung ke toko yang sama.
      </Typography>
      <Typography>Toko ini sudah dicadangkan dari HP lain? Tekan Nanti, lalu Gabung ke toko lain.</Typography>
      <DeviceCodeField {...form.field('deviceCode', '2–4 huruf/angka, unik per toko (mis. H1)')} />
    </FormDialog>
  );
}
