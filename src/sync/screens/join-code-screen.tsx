import Refresh from '@mui/icons-material/Refresh';
import Button from '@mui/material/Button';
import CircularProgress from '@mui/material/CircularProgress';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { useServerRead } from '../../screen_pieces/use-server-read.ts';
import { JoinCode } from './join-code.tsx';

/** Lets one further device into the store. Each time it is opened it shows a new code. */
export function JoinCodeScreen() {
  const { answer, failure, isAsking, askAgain } = useServerRead(call.sync.makeJoinCode, false);
  return (
    <Screen title="Tambah HP ke toko ini">
      <MaxWidthContainer maxWidth={560}>
        <Typography component="ol" sx={{ m: 0, pl: 3 }}>
          <li>
            Di HP baru, buka <strong>{location.host}</strong> di Chrome.
          </li>
          <li>Tekan "Gabung ke toko yang sudah ada".</li>
          <li>Pindai kode ini, atau ketik.</li>
        </Typography>
        {isAsking ? (
          <CircularProgress sx={{ display: 'block', mx: 'auto', my: 4 }} />
        ) : answer ? (
          <>
            <JoinCode code={answer.code} />
            <Typography color="textSecondary" sx={{ textAlign: 'center' }}>
              Untuk satu HP, berlaku 10 menit. Jangan tunjukkan ke orang luar.
            </Typography>
          </>
        ) : (
          <Typography color="error" sx={{ my: 2 }}>
            {failure}
          </Typography>
        )}
        <Button fullWidth startIcon={<Refresh />} disabled={isAsking} onClick={askAgain} sx={{ mt: 1 }}>
          {failure ? 'Coba lagi' : 'Buat kode baru'}
        </Button>
      </MaxWidthContainer>
    </Screen>
  );
}
