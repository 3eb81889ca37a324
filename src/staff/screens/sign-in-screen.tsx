/*
 * Signs somebody in on a shared phone in two steps: pick a person, then type the PIN. The screen
 * keeps just the chosen username, and whether that is found among the users decides which step is
 * shown. The first step also offers a new PIN for owners when there are any to offer it to, and
 * names the people who have been switched off. The second step measures the window to lay out the
 * PIN pad upright or sideways.
 */
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import CardActionArea from '@mui/material/CardActionArea';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, useNavigator, useWindowSize } from 'kovani_mobile_ui';
import { type ReactNode, useState } from 'react';
import { joinWithAnd } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { CardList } from '../../screen_pieces/list-row.tsx';
import { PersonAvatar } from '../../screen_pieces/person-avatar.tsx';
import { PinPad } from '../../screen_pieces/pin-pad.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { SignInUser } from '../sign-in.ts';
import { NewOwnerPinDialog } from './new-owner-pin.tsx';

/**
 * Taken off the window height in PinEntry, because the title bar above uses up that room.
 */
const titleBarHeight = 64;

/** The phone lies on the counter: whoever takes it says who it is and types a PIN. */
export function SignInScreen({ businessName }: { businessName: string }) {
  const users = useRead(call.staff.listSignInUsers);
  const switchedOff = useRead(call.staff.listSwitchedOffUsers);
  // The empty list stands in until the read is done, so the button does not appear before there is
  // an owner to show.
  const forgetfulOwners = useRead(call.staff.listOwnersForNewPin) ?? [];
  const { showDialog } = useNavigator();
  // Holds the name and not the user object, so the PIN step gets what the latest list says, such
  // as hasForgottenPin.
  const [chosenUsername, setChosenUsername] = useState<string | null>(null);
  // Looked up on each render: if the person is no longer in the list, the screen goes back to the
  // choice by itself.
  const chosen = users?.find((user) => user.username === chosenUsername);
  return (
    <Screen title={businessName}>
      {chosen ? (
        <PinEntry user={chosen} onChange={() => setChosenUsername(null)} />
      ) : (
        <MaxWidthContainer maxWidth={520}>
          <Typography component="h2" variant="h5" sx={{ my: 2 }}>
            Siapa yang bertugas?
          </Typography>
          {forgetfulOwners.length > 0 && (
            <Button
              fullWidth
              variant="outlined"
              data-testid="new-owner-pin"
              onClick={() => showDialog(<NewOwnerPinDialog owners={forgetfulOwners} />)}
              sx={{ mb: 2 }}
            >
              PIN pemilik lupa? Buat baru
            </Button>
          )}
          <CardList gap={1.5}>
            {users?.map((user) => (
              <Card key={user.id}>
                <CardActionArea onClick={() => setChosenUsername(user.username)} sx={{ p: 2 }}>
                  <Identity user={user} />
                </CardActionArea>
              </Card>
            ))}
          </CardList>
          {switchedOff && switchedOff.length > 0 && (
            <Typography color="textSecondary" data-testid="switched-off" sx={{ mt: 2 }}>
              Sudah dinonaktifkan: {joinWithAnd(switchedOff)}. Kalau ini keliru, hubungi pemilik.
            </Typography>
          )}
        </MaxWidthContainer>
      )}
    </Screen>
  );
}

/**
 * Anything passed as children stands at the right end. The minWidth of 0 lets the text column
 * become narrower than its content; without it a long name would push the children out.
 */
function Identity({ user, children }: { user: SignInUser; children?: ReactNode }) {
  return (
    <Stack direction="row" sx={{ gap: 2, alignItems: 'center' }}>
      <PersonAvatar name={user.name} />
      <Stack sx={{ flexGrow: 1, minWidth: 0 }}>
        <Typography sx={{ fontWeight: 600, lineHeight: 1.3, overflowWrap: 'anywhere' }}>{user.name}</Typography>
        <Typography noWrap variant="body2" color="textSecondary">
          {user.username}
        </Typography>
      </Stack>
      {children}
    </Stack>
  );
}

/**
 * Here onChange means going back to pick another person, not changing the PIN.
 */
function PinEntry({ user, onChange }: { user: SignInUser; onChange: () => void }) {
  // While a PIN is being checked, busy also locks the "Ganti" button, so the person cannot be
  // swapped under a running sign-in. Nothing here reacts to success.
  const signIn = useAction((pin: string) => call.staff.signIn(user.username, pin));
  const { width, height: windowHeight } = useWindowSize();
  const height = windowHeight - titleBarHeight;
  // Both must hold: a window 800 wide and 480 high leaves 416, which is sideways. A tall tablet
  // with more than 640 left keeps the upright layout even when it is wider than high.
  const isSideways = height < 640 && height < width;
  // Sideways, the keys shrink with the height but stay between 40 and 64. A window 360 high leaves
  // 296, and (296 - 72) / 4 - 12 gives 44; one 320 high would give 34 and is raised to 40.
  const keyHeight = isSideways ? Math.min(64, Math.max(40, (height - 72) / 4 - 12)) : 64;
  const identity = (
    <Identity user={user}>
      <Button onClick={onChange} disabled={signIn.busy}>
        Ganti
      </Button>
    </Identity>
  );
  // In the room that is left: the keys stay under the thumb when it comes.
  const help = (
    <Box sx={{ flex: '1 1 0', minHeight: 0, overflowY: 'auto' }}>{user.hasForgottenPin && <ForgottenPinHelp />}</Box>
  );
  const question = (
    <Typography component="h2" variant="h6" sx={{ textAlign: 'center' }}>
      Masukkan PIN
    </Typography>
  );
  // Built once and placed in either layout, so both pass the PIN to the same sign-in.
  const pad = <PinPad busy={signIn.busy} keyHeight={keyHeight} onSubmit={signIn.run} />;
  // Two columns of equal width: who it is, the question and the help on the left, the keys on the
  // right, where they get the whole height.
  if (isSideways) {
    return (
      <Stack direction="row" sx={{ height: '100%', p: 2, gap: 3, '& > *': { flex: '1 1 0', minWidth: 0 } }}>
        <Stack sx={{ gap: 2 }}>
          {identity}
          {question}
          {help}
        </Stack>
        <div>{pad}</div>
      </Stack>
    );
  }
  // The help box is there even when it is empty and takes the spare height between the person and
  // the question. So the keys sit at the bottom from the start.
  return (
    <Stack sx={{ height: '100%', maxWidth: 452, mx: 'auto', p: 2, pb: 3, gap: 1.5, '& > *': { flexShrink: 0 } }}>
      {identity}
      {help}
      {question}
      {pad}
    </Stack>
  );
}

/**
 * Only words: nothing here changes a PIN. The status role marks the text as a message for screen
 * readers, as it can turn up after the step is already on screen.
 */
const ForgottenPinHelp = () => (
  <Typography role="status" data-testid="forgotten-pin">
    Lupa PIN? Minta PIN baru ke pemilik. Kalau pemilik sendiri yang lupa: pasang aplikasi ini di HP lain, pilih
    "Pulihkan dari file" dengan file backup toko, lalu buat PIN baru di situ. Tidak punya file, tapi toko tercadang di
    server: minta kode ke tim Kovani, lalu pilih "Gabung ke toko yang sudah ada" di HP lain itu.
  </Typography>
);
