import Menu from '@mui/icons-material/MoreVert';
import Settings from '@mui/icons-material/SettingsOutlined';
import IconButton from '@mui/material/IconButton';
import MuiMenu from '@mui/material/Menu';
import MenuItem from '@mui/material/MenuItem';
import { useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import { call } from '../../core/screens/call.ts';
import { HomeMenuLayout, type HomeTile, HomeTileGroup } from '../../core/screens/home-pieces.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import type { UserSession } from '../../core/session.ts';
import { positionLabel } from '../../staff/positions.ts';
import { SettingsMenu } from './settings-menu.tsx';
import { StorageNotice } from './storage-notice.tsx';

/** The first screen of a signed-in user: a tile for everything that this person may open. */
export function HomeMenu({ session, businessName }: { session: UserSession; businessName: string }) {
  const { push } = useNavigator();
  const openSettings = () => push(<SettingsMenu session={session} />);
  const workshopTiles: HomeTile[] = [
    { id: 'home-settings', label: 'Pengaturan', icon: Settings, category: 'settings', open: openSettings },
  ];
  return (
    <HomeMenuLayout
      title={businessName}
      subtitle={`Halo, ${session.name} · ${positionLabel(session.systemRole, session.roleName)}`}
      actions={<HomeActions onSettings={openSettings} />}
    >
      {session.systemRole === 'OWNER' && <StorageNotice />}
      <HomeTileGroup title="Bengkel" tiles={workshopTiles} />
    </HomeMenuLayout>
  );
}

function HomeActions({ onSettings }: { onSettings: () => void }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const lock = useAction(call.signOut);
  const choose = (action: () => void) => () => {
    setAnchor(null);
    action();
  };
  return (
    <>
      <IconButton
        color="inherit"
        aria-label="Menu"
        data-testid="home-menu"
        onClick={(event) => setAnchor(event.currentTarget)}
      >
        <Menu />
      </IconButton>
      <MuiMenu open={anchor !== null} anchorEl={anchor} onClose={() => setAnchor(null)}>
        <MenuItem onClick={choose(onSettings)}>Pengaturan</MenuItem>
        <MenuItem onClick={choose(lock.run)}>Kunci (ganti pengguna)</MenuItem>
      </MuiMenu>
    </>
  );
}
