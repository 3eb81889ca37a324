/*
 * Lets somebody at an outlet propose its position, which the owner approves before it counts. A
 * tap takes a GPS reading, shows it in a dialog and, depending on the answer, sends it, takes a
 * new reading or stops. SendOutletPoint holds this loop; SendPointDialog only shows the point and
 * closes with the choice.
 */
import AddLocation from '@mui/icons-material/AddLocationAltOutlined';
import Button from '@mui/material/Button';
import CircularProgress from '@mui/material/CircularProgress';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { type GpsPoint, pointText } from '../../core/places/geo-point.ts';
import { gpsAccuracyText, isGoodGpsAccuracy } from '../../core/places/gps-accuracy.ts';
import { call } from '../../screen_pieces/call.ts';
import { GpsAccuracyLine } from '../../screen_pieces/current-location-button.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useCurrentLocation } from '../../screen_pieces/use-current-location.tsx';
import type { PointProposal } from '../point-proposal.ts';

/** For who stands at the outlet but may not change its public profile. */
export function SendOutletPoint({ proposal: { locationId, outletName, pending } }: { proposal: PointProposal }) {
  const { showDialog } = useNavigator();
  const location = useCurrentLocation();
  // Sends a proposal, not a change of the outlet, and carries the message for success.
  const send = useAction(call.directory.proposePendingPoint, 'Titik lokasi dikirim. Pemilik akan menyetujuinya.');
  const start = async (): Promise<void> => {
    const point = await location.run();
    // Without a reading there is nothing to confirm, so the dialog is skipped and nothing is sent.
    if (!point) return;
    const answer = await showDialog<Answer>(<SendPointDialog point={point} />);
    // Begins again with a fresh reading and drops the old point. This may repeat as often as
    // somebody wishes, for instance until the accuracy is good enough.
    if (answer === 'retry') return start();
    if (answer === 'send') await send.run(locationId, point);
  };
  // Disabled while a position is being read or sent, so that a second tap can't start another
  // round meanwhile. The spinner stands for the reading alone.
  return (
    <ListItemButton data-testid="send-outlet-point" disabled={location.busy || send.busy} onClick={start}>
      <ListItemIcon>{location.busy ? <CircularProgress size={24} /> : <AddLocation />}</ListItemIcon>
      <ListItemText
        primary="Kirim titik lokasi cabang ini"
        secondary={
          pending
            ? `Menunggu persetujuan Pemilik (${gpsAccuracyText(pending.accuracyM)}). Kirim lagi untuk mengganti.`
            : `Berdiri di dalam atau dekat pintu ${outletName}, lalu kirim titik GPS untuk peta Kovani`
        }
      />
    </ListItemButton>
  );
}

/**
 * Cancelling closes the dialog without a value, which matches neither answer and so ends the round
 * without sending.
 */
type Answer = 'retry' | 'send';

/**
 * A poor accuracy adds an extra line but doesn't block sending. The point on show is the very one
 * that is sent.
 */
function SendPointDialog({ point }: { point: GpsPoint }) {
  const close = useClose<Answer>();
  return (
    <>
      <DialogTitle>Kirim titik ini ke Pemilik?</DialogTitle>
      <DialogContent data-testid="send-point-dialog">
        <Typography>Titik: {pointText(point)}</Typography>
        <Typography>Akurasi: {gpsAccuracyText(point.accuracyM)}</Typography>
        {!isGoodGpsAccuracy(point.accuracyM) && <GpsAccuracyLine accuracyM={point.accuracyM} />}
        <Typography sx={{ mt: 2 }}>
          Pemilik akan memeriksa dan menyetujui. Titik cabang tidak berubah sebelum disetujui.
        </Typography>
      </DialogContent>
      <DialogActions>
        <Button onClick={() => close()}>Batal</Button>
        <Button data-testid="send-point-retry" onClick={() => close('retry')}>
          Coba lagi
        </Button>
        <Button variant="contained" data-testid="send-point-confirm" onClick={() => close('send')}>
          Kirim
        </Button>
      </DialogActions>
    </>
  );
}
