import Button from '@mui/material/Button';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen } from 'kovani_mobile_ui';
import { useState } from 'react';
import { call } from '../../screen_pieces/call.ts';
import { useAction } from '../../screen_pieces/use-action.ts';
import { JoinCode } from './join-code.tsx';

/**
 * The way back into the store when no device is left that could let another in. The code is made only when somebody
 * asks for it: each new one makes the paper in the drawer worthless.
 */
export function LastingCodeScreen() {
  const [code, setCode] = useState<string | null>(null);
  const make = useAction(async () => setCode((await call.sync.makeJoinCode(true)).code));
  return (
    <Screen title="Kode darurat di kertas">
      <MaxWidthContainer maxWidth={560}>
        <Typography>
          Bila semua HP toko hilang atau rusak, kode ini membuka data toko di HP baru. Tulis di kertas dan simpan di
          tempat aman, bukan di HP. Siapa pun yang punya kode ini bisa mengunduh data toko.
        </Typography>
        {code === null ? (
          <>
            <Typography sx={{ my: 2 }}>
              Bila sudah punya kode di kertas, kode itu tidak berlaku lagi setelah kode baru dibuat.
            </Typography>
            <Button fullWidth variant="contained" loading={make.busy} onClick={() => make.run()}>
              Buat kode
            </Button>
          </>
        ) : (
          <>
            <JoinCode code={code} />
            <Typography color="textSecondary" sx={{ textAlign: 'center' }}>
              Kode ini hanya tampil sekali. Berlaku sampai kode baru dibuat.
            </Typography>
          </>
        )}
      </MaxWidthContainer>
    </Screen>
  );
}
