/*
 * Asks in which outlet this device stands and stores the answer with a single tap on a store. The
 * open stores are read when the screen appears, and the tapped id goes straight to
 * chooseDeviceOutlet, without a further question. Nothing here leaves the screen after the choice;
 * that is up to whoever shows it.
 */
import ChevronRight from '@mui/icons-material/ChevronRight';
import Storefront from '@mui/icons-material/Storefront';
import Alert from '@mui/material/Alert';
import Card from '@mui/material/Card';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen } from 'kovani_mobile_ui';
import { outletLabel } from '../../core/outlets.ts';
import { call } from '../../screen_pieces/call.ts';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useRead } from '../../screen_pieces/use-read.ts';

interface DeviceOutletChooserProps {
  /**
   * Serves as the title of the screen, since the device has no outlet to name yet or its outlet is
   * paused.
   */
  businessName: string;
  /**
   * The device's own outlet while it is inactive, or null. A name brings the warning that a short
   * pause needs no choice, as picking another store would move the device for good.
   */
  pausedOutletName: string | null;
}

/** Where a store has several outlets, a device says in which it stands before anybody works on it. */
export function DeviceOutletChooser({ businessName, pausedOutletName }: DeviceOutletChooserProps) {
  // Title and question are there at once; the stores follow when the read is done. The second line
  // of a card joins what is present: for the current store with an address, both with a dot
  // between them, and with neither an empty text.
  const outlets = useRead(call.store.listOpenStores);
  // One action serves all the cards, so its busy flag disables every one of them while a choice is
  // being stored, and a second tap can't choose another store meanwhile.
  const choose = useAction(call.store.chooseDeviceOutlet);
  return (
    <Screen title={businessName}>
      <MaxWidthContainer maxWidth={560}>
        {pausedOutletName && (
          <Alert severity="warning">
            {pausedOutletName} sedang nonaktif. Hanya sementara? Jangan pilih apa-apa: HP ini kembali sendiri setelah
            cabang diaktifkan lagi.
          </Alert>
        )}
        <Typography component="h2" variant="h5" sx={{ mt: 2 }}>
          HP ini dipakai di cabang mana?
        </Typography>
        <Typography color="textSecondary" sx={{ my: 2 }}>
          Order, kas, shift, stok, dan laporan di HP ini dicatat untuk cabang yang dipilih. Pemilik bisa memindahkannya
          nanti di Pengaturan → Cabang.
        </Typography>
        <Stack sx={{ gap: 1.5 }}>
          {outlets?.map((outlet) => (
            <Card key={outlet.id}>
              <ListItemButton selected={outlet.isDevice} disabled={choose.busy} onClick={() => choose.run(outlet.id)}>
                <ListItemIcon>
                  <Storefront />
                </ListItemIcon>
                <ListItemText
                  primary={outletLabel(outlet)}
                  secondary={[outlet.isDevice && 'Cabang HP ini sekarang', outlet.address].filter(Boolean).join(' · ')}
                />
                <ChevronRight />
              </ListItemButton>
            </Card>
          ))}
        </Stack>
      </MaxWidthContainer>
    </Screen>
  );
}
