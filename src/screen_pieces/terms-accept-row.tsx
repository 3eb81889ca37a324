import Checkbox from '@mui/material/Checkbox';
import Link from '@mui/material/Link';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import type { ReactNode } from 'react';
import { privacyPage, termsPage } from '../core/config/maker-pages.ts';
import { useLinks } from './use-links.ts';

interface TermsAcceptRowProps {
  accepted: boolean;
  onChanged: (accepted: boolean) => void;
}

export function TermsAcceptRow({ accepted, onChanged }: TermsAcceptRowProps) {
  return (
    <Stack
      direction="row"
      data-testid="terms-accept"
      onClick={() => onChanged(!accepted)}
      sx={{ minHeight: 48, alignItems: 'center', cursor: 'pointer' }}
    >
      <Checkbox
        checked={accepted}
        onClick={(event) => event.stopPropagation()}
        onChange={(_, checked) => onChanged(checked)}
        slotProps={{ input: { 'aria-labelledby': 'terms-text', 'data-testid': 'terms-accept-box' } as object }}
      />
      <Typography id="terms-text">
        Saya sudah membaca dan menyetujui <MakerPage address={termsPage}>Syarat Layanan</MakerPage> dan{' '}
        <MakerPage address={privacyPage}>Kebijakan Privasi</MakerPage> Kovani
      </Typography>
    </Stack>
  );
}

function MakerPage({ address, children }: { address: string; children: ReactNode }) {
  const { openWebPage } = useLinks();
  return (
    <Link
      href={address}
      onClick={(event) => {
        event.preventDefault();
        event.stopPropagation();
        void openWebPage(address);
      }}
      sx={{ fontWeight: 600 }}
    >
      {children}
    </Link>
  );
}
