/*
 * Draws one reminder card out of two lists: outlets that customers can't find yet, and points that
 * wait for approval. Each outlet is a row that opens its public profile, and each point brings its
 * own buttons for deciding, so it is dealt with inside the card. The heading follows the most
 * pressing of what is there. What belongs in the lists is settled before they get here; the card
 * only lays them out, and the cross dismisses the reminder as a whole.
 */
import ChevronRight from '@mui/icons-material/ChevronRight';
import Close from '@mui/icons-material/Close';
import MapSearch from '@mui/icons-material/TravelExploreOutlined';
import Card from '@mui/material/Card';
import IconButton from '@mui/material/IconButton';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { useNavigator } from 'kovani_mobile_ui';
import { joinWithAnd } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { useAction } from '../../screen_pieces/use-action.ts';
import type { MapReminder } from '../map-reminder.ts';
import { PendingPointDecision } from './pending-point-card.tsx';
import { PublicProfileScreen } from './public-profile-screen.tsx';

/** More outlets than these wait in the list of all. */
const mostOutlets = 3;

/** Asks whoever manages outlets for what keeps customers from finding them. */
export function MapReminderCard({ reminder }: { reminder: MapReminder }) {
  // At least one of the lists is expected to hold something: with both empty, the heading would
  // still speak of a point to approve.
  const { severalOutlets, incomplete, pendingPoints } = reminder;
  // An outlet can be in `incomplete` with nothing missing, when all that is left is to switch its
  // listing on. Such outlets alone give the heading "Belum tampil di peta" and no explanation
  // below it; a single one with something missing turns the heading into "Lengkapi profil peta".
  const isAnythingMissing = incomplete.some(({ missing }) => missing.length > 0);
  const { push } = useNavigator();
  // Takes no outlet, as the reminder is closed for everything in it at once.
  const dismiss = useAction(call.directory.dismissMapReminder);
  // Only the outlets are cut short, the points are all shown. With five incomplete outlets, the
  // first three get a row and the last line counts the 2 others; with exactly three there is no
  // such line.
  return (
    <Card data-testid="map-reminder">
      <Stack direction="row" sx={{ alignItems: 'center', gap: 2, pl: 2, pr: 0.5, pt: 0.5 }}>
        <MapSearch color="secondary" />
        <Typography component="h2" sx={{ flexGrow: 1, fontWeight: 600 }}>
          {isAnythingMissing
            ? 'Lengkapi profil peta'
            : incomplete.length > 0
              ? 'Belum tampil di peta'
              : 'Titik lokasi perlu disetujui'}
        </Typography>
        <IconButton aria-label="Tutup" data-testid="map-reminder-close" onClick={() => dismiss.run()}>
          <Close />
        </IconButton>
      </Stack>
      {isAnythingMissing && (
        <Typography variant="body2" color="textSecondary" sx={{ px: 2, pb: 1 }}>
          Agar calon pelanggan bisa menemukan usaha Anda di peta Kovani, isi kategori, wilayah, dan titik lokasi cabang.
        </Typography>
      )}
      {pendingPoints.length > 0 && (
        <Stack sx={{ gap: 2, px: 2, py: 1 }}>
          {pendingPoints.map((point) => (
            <PendingPointDecision key={point.locationId} point={point} />
          ))}
        </Stack>
      )}
      {incomplete.slice(0, mostOutlets).map(({ id, name, missing }) => (
        <ListItemButton
          key={id}
          data-testid={`map-reminder-outlet-${id}`}
          onClick={() => push(<PublicProfileScreen outletId={id} />)}
        >
          <ListItemText
            primary={severalOutlets ? name : 'Profil peta usaha'}
            secondary={missing.length > 0 ? `Belum ada ${joinWithAnd(missing)}` : 'Nyalakan "Tampilkan di peta Kovani"'}
          />
          <ChevronRight />
        </ListItemButton>
      ))}
      {incomplete.length > mostOutlets && (
        <Typography variant="body2" color="textSecondary" sx={{ px: 2, pb: 1.5 }}>
          dan {incomplete.length - mostOutlets} cabang lain (menu Cabang)
        </Typography>
      )}
    </Card>
  );
}
