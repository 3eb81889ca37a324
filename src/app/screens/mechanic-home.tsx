/*
 * Puts the mechanic's own jobs on the first screen and gathers the other destinations in one menu
 * button. The menu takes the home tiles as they come from useHomeTiles, flattened into a single
 * list, and adds a few entries of its own at the end. Locking signs the user out, after which the
 * root screen shows the sign-in again.
 */
import Help from '@mui/icons-material/HelpOutlined';
import Lock from '@mui/icons-material/LockOutlined';
import Pin from '@mui/icons-material/Password';
import Box from '@mui/material/Box';
import IconButton from '@mui/material/IconButton';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import { useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { MenuButton } from '../../screen_pieces/menu-button.tsx';
import { PersonAvatar } from '../../screen_pieces/person-avatar.tsx';
import { useSession } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useReadByTheClock } from '../../screen_pieces/use-read.ts';
import { positionLabel } from '../../staff/positions.ts';
import { ChangePinDialog } from '../../staff/screens/change-pin-dialog.tsx';
import { SupportHelpScreen } from '../../support/screens/support-help-screen.tsx';
import { UnsentNotice } from '../../sync/screens/unsent-notice.tsx';
import { MyJobsScreen } from '../../workshop/screens/my-jobs-screen.tsx';
import { type StoreFacts, useHomeTiles } from './home-tiles.tsx';

/** For those who work on vehicles and take no money: their jobs come first, everything else stands in the menu. */
export function MechanicHome(store: StoreFacts) {
  const { name, systemRole, roleName } = useSession();
  const { push, showDialog } = useNavigator();
  const lock = useAction(call.staff.signOut);
  // Whatever comes back is spread into the notice below the jobs. As long as there is nothing, the
  // footer stays away.
  const unsent = useReadByTheClock(call.sync.loadLongUnsent);
  // Group titles are dropped and the order is kept. No counts are passed, so they stay 0, and the
  // menu doesn't read them anyway.
  const tiles = useHomeTiles(store).flatMap((group) => group.tiles);
  // Heads the menu. Missing parts are filtered out before joining, so a store without an outlet
  // name shows the position alone, with no stray dot after it.
  const greeting = (
    <Stack direction="row" data-testid="home-hello" sx={{ gap: 2, alignItems: 'center' }}>
      <PersonAvatar name={name} />
      <ListItemText
        primary={`Halo, ${name}`}
        secondary={[positionLabel(systemRole, roleName), store.outletName].filter(Boolean).join(' · ')}
      />
    </Stack>
  );
  // The settings tile is filtered out of the menu. Changing the PIN and getting help are otherwise
  // reached through those settings, which is why both are added here by hand.
  return (
    <Box data-testid="home-jobs">
      <MyJobsScreen
        footer={unsent && <UnsentNotice {...unsent} />}
        actions={
          <>
            <IconButton aria-label="Kunci (ganti pengguna)" data-testid="home-lock" onClick={() => lock.run()}>
              <Lock />
            </IconButton>
            <MenuButton
              id="home-menu"
              title={greeting}
              choices={[
                ...tiles
                  .filter(({ category }) => category !== 'settings')
                  .map(({ id, label, icon, open }) => ({ id, label, icon, answer: open })),
                { label: 'Ganti PIN saya', icon: Pin, answer: () => void showDialog(<ChangePinDialog />) },
                { label: 'Bantuan', icon: Help, answer: () => void push(<SupportHelpScreen />) },
                { label: 'Kunci', icon: Lock, answer: () => void lock.run() },
              ]}
            />
          </>
        }
      />
    </Box>
  );
}
