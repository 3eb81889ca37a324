/*
 * Offers the ways into a store: creating one, joining one, or bringing back earlier data. The
 * first two push their screens onto the navigator, while the restore buttons take care of
 * themselves. Whether a store has already let this device in decides the hint and which of the
 * first two buttons stands out. The window's shape decides whether title and buttons stand side by
 * side or one above the other.
 */
import Build from '@mui/icons-material/BuildOutlined';
import Storefront from '@mui/icons-material/Storefront';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { useNavigator, useWindowSize } from 'kovani_mobile_ui';
import { appIdentity } from '../../core/identity.ts';
import { FormerStoreButton, RestoreFromFileButton } from '../../data_io/screens/restore-backup.tsx';
import { call } from '../../screen_pieces/call.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { JoinStoreScreen } from './join-store-screen.tsx';
import { SetupWizard } from './setup-wizard.tsx';

/** What a device shows before it belongs to a store. */
export function WelcomeScreen() {
  const { push } = useNavigator();
  const { width, height } = useWindowSize();
  // Both conditions are needed. A window of 800 by 400 is sideways; 1000 by 700 is tall enough to
  // stack, and 400 by 500 is low but not wider than high.
  const isSideways = height < 520 && height < width;
  // Counts as not let in while there is no answer yet, so creating a store is the filled button at
  // first and joining takes over once the answer is true.
  const isLetIn = useRead(call.store.isLetIn) ?? false;
  return (
    <Stack
      component="main"
      direction={isSideways ? 'row' : 'column'}
      sx={{
        minHeight: '100dvh',
        maxWidth: isSideways ? 960 : 520,
        mx: 'auto',
        p: 3,
        gap: 4,
        alignItems: isSideways ? 'center' : 'stretch',
        justifyContent: 'space-between',
      }}
    >
      <Stack sx={{ flex: 1, alignItems: 'center', justifyContent: 'center', textAlign: 'center', gap: 1 }}>
        <Build color="primary" sx={{ fontSize: 72 }} />
        <Typography component="h1" variant="h4">
          {appIdentity.title}
        </Typography>
        <Typography color="textSecondary">{appIdentity.tagline}</Typography>
      </Stack>
      <Stack sx={{ flex: isSideways ? 1 : 'none', gap: 1.5 }}>
        <Typography sx={{ textAlign: 'center' }}>
          {isLetIn
            ? 'HP ini sudah diterima di toko. Tinggal gabung dan unduh datanya.'
            : 'Toko Anda sudah ada di HP lain? Pilih Gabung.'}
        </Typography>
        <Button
          variant={isLetIn ? 'outlined' : 'contained'}
          startIcon={<Storefront />}
          onClick={() => push(<SetupWizard />)}
        >
          Buat toko baru
        </Button>
        <Button variant={isLetIn ? 'contained' : 'outlined'} onClick={() => push(<JoinStoreScreen />)}>
          Gabung ke toko yang sudah ada
        </Button>
        <RestoreFromFileButton />
        <FormerStoreButton />
      </Stack>
    </Stack>
  );
}
