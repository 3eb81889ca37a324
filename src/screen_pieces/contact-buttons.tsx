import Call from '@mui/icons-material/CallOutlined';
import Chat from '@mui/icons-material/ChatOutlined';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import { telephoneLink, whatsAppLink } from '../core/contact-links.ts';
import { useMay } from './session.tsx';
import { useLinks } from './use-links.ts';

/** Reaches whoever has the number. Never beside a masked one: what is left of it is a stranger's. */
export function ContactButtons({ phone }: { phone: string }) {
  const { openExternalLink } = useLinks();
  return (
    <Stack direction="row" sx={{ flexShrink: 0 }}>
      <IconButton
        color="secondary"
        aria-label="Chat WhatsApp"
        data-testid="contact-wa"
        onClick={() => openExternalLink(whatsAppLink(phone, ''), 'WhatsApp')}
      >
        <Chat />
      </IconButton>
      <IconButton
        color="secondary"
        aria-label="Telepon"
        data-testid="contact-call"
        onClick={() => openExternalLink(telephoneLink(phone), 'telepon')}
      >
        <Call />
      </IconButton>
    </Stack>
  );
}

/** What stands where there is no number to write to. */
export const useNoNumberText = (): string =>
  useMay('customers.contact') ? 'Pelanggan tidak punya nomor HP — kabari langsung.' : 'Kasir yang mengabari pelanggan.';
