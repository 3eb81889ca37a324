import Copy from '@mui/icons-material/ContentCopyOutlined';
import Send from '@mui/icons-material/SendOutlined';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { whatsAppLink } from '../../core/contact-links.ts';
import { openLink } from '../../platform/browser/links.ts';
import { shareText } from '../../platform/browser/share.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import type { CustomerPage } from '../order-road.ts';
import { useTrackLinkCheck } from './use-link-check.tsx';

interface CustomerLinkCardProps {
  order: { id: string; number: string };
  /** Null where the customer has none. */
  page: CustomerPage | null;
}

/** Where the customer follows the order and answers its estimate. */
export function CustomerLinkCard({ order: { id, number }, page }: CustomerLinkCardProps) {
  const { showMessage } = useFeedback();
  const link = page?.link;
  const copy = useAction(() => navigator.clipboard.writeText(link ?? ''), 'Tautan disalin');
  const checkLink = useTrackLinkCheck(id);
  const send = useAction(async () => {
    if ((await checkLink()) === undefined) return;
    const { text, phone } = await call.serviceOrders.prepareTrackLinkMessage(id);
    if (phone !== null && (await openLink(whatsAppLink(phone, text)))) return;
    if ((await shareText({ subject: number, text })) === 'copied')
      showMessage('Pesan disalin. Tempel di aplikasi lain.');
  });
  if (!page) return null;
  return (
    <Card data-testid="track-link-card" sx={{ p: 2 }}>
      <Typography component="h2" sx={{ fontWeight: 700 }}>
        Tautan pelanggan (status, foto & persetujuan)
      </Typography>
      {link ? (
        <>
          <Typography data-testid="track-link-url" sx={{ overflowWrap: 'anywhere' }}>
            {link}
          </Typography>
          <Stack direction="row" sx={{ gap: 1, mt: 1 }}>
            <Button startIcon={<Copy />} onClick={() => copy.run()}>
              Salin
            </Button>
            <Button
              startIcon={<Send />}
              loading={send.busy}
              loadingPosition="start"
              data-testid="track-link-send"
              onClick={() => send.run()}
            >
              Kirim tautan
            </Button>
          </Stack>
        </>
      ) : (
        <Typography color="textSecondary">
          Alamat web toko belum diketahui. Sambungkan HP ini ke cloud (sinkron) dulu.
        </Typography>
      )}
    </Card>
  );
}
