import ChevronRight from '@mui/icons-material/ChevronRight';
import MapIcon from '@mui/icons-material/MapOutlined';
import Globe from '@mui/icons-material/Public';
import Card from '@mui/material/Card';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import { useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { PublicProfileScreen } from './public-profile-screen.tsx';

interface PublicProfileTileProps {
  /** Null for the outlet that stands for the business, which is named then where there are several. */
  outletId: string | null;
}

/** Whether customers find an outlet, and the way to change that. Takes no room for who may not. */
export function PublicProfileTile({ outletId }: PublicProfileTileProps) {
  const status = useRead(call.directory.loadMapStatus, outletId);
  const { push } = useNavigator();
  if (!status) return null;
  const { outletName, severalOutlets, isListed, text } = status;
  const isNamed = outletId === null && severalOutlets;
  return (
    <Card data-testid={`public-profile-tile-${status.outletId}`}>
      <ListItemButton onClick={() => push(<PublicProfileScreen outletId={status.outletId} />)}>
        <ListItemIcon>{isListed ? <Globe color="success" /> : <MapIcon />}</ListItemIcon>
        <ListItemText
          primary="Tampil di aplikasi pelanggan"
          secondary={isNamed ? `Cabang ${outletName} · ${text}` : text}
        />
        <ChevronRight />
      </ListItemButton>
    </Card>
  );
}
