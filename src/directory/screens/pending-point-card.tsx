/*
 * Lets somebody decide on a location point that was sent in for an outlet. The card loads the
 * point for one outlet and puts a frame around the decision; the decision can also be given a
 * point directly, as the map reminder does. Approving goes through at once, while rejecting first
 * asks for confirmation, and both end in the same action. Its busy state blocks the two buttons
 * together, so that no second answer is given while one is under way.
 */
import MapIcon from '@mui/icons-material/MapOutlined';
import Place from '@mui/icons-material/PlaceOutlined';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { useNavigator } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { gpsAccuracyText } from '../../core/places/gps-accuracy.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useLinks } from '../../screen_pieces/use-links.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { PendingPoint } from '../pending-point.ts';

interface PendingPointCardProps {
  locationId: string;
  /** The point is the outlet's own now. */
  onApproved?: () => void;
}

/** The point that somebody has sent for an outlet, to be approved or thrown away. Takes no room while there is none. */
export function PendingPointCard({ locationId, onApproved }: PendingPointCardProps) {
  // Null while the point is still loading and when there is none, and either way the card is left
  // out.
  const point = useRead(call.directory.loadPendingPoint, locationId);
  if (!point) return null;
  return (
    <Card data-testid={`pending-card-${locationId}`} sx={{ p: 1.5, backgroundColor: 'info.container' }}>
      <PendingPointDecision point={point} onApproved={onApproved} />
    </Card>
  );
}

interface PendingPointDecisionProps extends Pick<PendingPointCardProps, 'onApproved'> {
  /**
   * Handed in by whoever renders it; this component loads nothing itself.
   */
  point: PendingPoint;
}

/** Without a frame of its own, to stand in another card. */
export function PendingPointDecision({ point, onApproved }: PendingPointDecisionProps) {
  const { showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const { openMapPoint } = useLinks();
  // Takes the point as an argument and sends its `sentAt` along with the outlet, so the decision
  // names the very point that was on the screen and not just whatever waits for that outlet.
  const decide = useAction(async (decided: PendingPoint, approve: boolean) => {
    await call.directory.decidePendingPoint(decided.locationId, approve, decided.sentAt);
    // Comes after the awaited call, so a decision that fails shows no message of success and
    // doesn't call `onApproved`.
    showMessage(approve ? `Titik lokasi ${decided.outletName} disimpan` : 'Titik ditolak');
    // Rejecting leaves the outlet's own point as it was, so there is nothing to tell the parent.
    // The callback may be absent, as it is in the map reminder.
    if (approve) onApproved?.();
  });
  // `sentAt` may be empty, in which case the line with the date is left out and the rest still
  // works.
  const { locationId, outletName, senderName, accuracyM, sentAt } = point;
  // Asked first because a rejected point is thrown away. Approving has no such question; the
  // button that opens the map is there to check the point beforehand.
  const reject = async () => {
    const isSure = await showDialog<boolean>(
      <ConfirmDialog
        title="Tolak titik ini?"
        text={`Titik dari ${senderName} dibuang. Titik lokasi ${outletName} yang tersimpan tidak berubah.`}
        confirmLabel="Tolak"
        ids={{ confirm: 'pending-reject-confirm' }}
      />,
    );
    // Closing the dialog without confirming gives nothing truthy, and the point goes on waiting.
    if (isSure) await decide.run(point, false);
  };
  return (
    <div>
      <Stack direction="row" sx={{ gap: 1.5 }} data-testid={`pending-point-${locationId}`}>
        <Place />
        <div>
          <Typography sx={{ fontWeight: 600 }}>
            Titik lokasi {outletName} dikirim oleh {senderName} ({gpsAccuracyText(accuracyM)})
          </Typography>
          {sentAt && (
            <Typography variant="body2" color="textSecondary">
              Dikirim {formatDayMonthTime(sentAt)} · belum dipakai sampai disetujui
            </Typography>
          )}
        </div>
      </Stack>
      <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', gap: 1, mt: 1 }}>
        <Button startIcon={<MapIcon />} data-testid={`pending-map-${locationId}`} onClick={() => openMapPoint(point)}>
          Cek di peta
        </Button>
        <Button disabled={decide.busy} data-testid={`pending-reject-${locationId}`} onClick={reject}>
          Tolak
        </Button>
        <Button
          variant="contained"
          disabled={decide.busy}
          data-testid={`pending-approve-${locationId}`}
          onClick={() => decide.run(point, true)}
        >
          Setujui
        </Button>
      </Stack>
    </div>
  );
}
