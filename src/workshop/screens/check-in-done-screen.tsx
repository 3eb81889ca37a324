import Add from '@mui/icons-material/Add';
import Chat from '@mui/icons-material/ChatOutlined';
import CheckCircle from '@mui/icons-material/CheckCircle';
import Key from '@mui/icons-material/KeyOutlined';
import Camera from '@mui/icons-material/PhotoCameraOutlined';
import Print from '@mui/icons-material/PrintOutlined';
import Share from '@mui/icons-material/ShareOutlined';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, Screen, useClose } from 'kovani_mobile_ui';
import { whatsAppLink } from '../../core/contact-links.ts';
import { formatRupiah } from '../../core/formats.ts';
import { openLink } from '../../platform/browser/links.ts';
import { useCanPrint, usePrintOrShare } from '../../printing/screens/use-print-or-share.ts';
import { call } from '../../screen_pieces/call.ts';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { CustomerLinkCard } from './customer-link-card.tsx';
import { useTrackLinkCheck } from './use-link-check.tsx';

/** Where the front desk goes from here. */
export type AfterCheckIn = 'next-vehicle' | 'order' | 'photos';

/** What the customer hears and takes along once the vehicle is in. */
export function CheckInDoneScreen({ orderId }: { orderId: string }) {
  const close = useClose<AfterCheckIn>();
  const done = useRead(call.workshop.loadIntakeDone, orderId);
  if (!done) return <Screen title="Kendaraan masuk" />;
  const { queueNo, plate, number, state, estimate, deposit, ahead, phone, customerPage } = done;
  return (
    <Screen title="Kendaraan masuk">
      <MaxWidthContainer maxWidth={600}>
        <Stack sx={{ gap: 1, textAlign: 'center' }}>
          <CheckCircle color="success" sx={{ fontSize: 72, mx: 'auto' }} />
          {queueNo && (
            <div>
              <Typography>Nomor antrean</Typography>
              <Typography
                variant="h2"
                component="p"
                data-testid="done-queue-no"
                sx={{ fontSize: 'min(3.75rem, 20vw)', fontWeight: 800, whiteSpace: 'nowrap' }}
              >
                {queueNo}
              </Typography>
            </div>
          )}
          <Typography variant="h6" component="p" sx={{ fontWeight: 700 }}>
            {plate}
          </Typography>
          <Typography data-testid="done-number">{number}</Typography>
          <Typography data-testid="done-state">{state}</Typography>
          {estimate !== null && <Typography sx={{ fontWeight: 700 }}>Estimasi {formatRupiah(estimate)}</Typography>}
          {deposit > 0 && <Typography sx={{ fontWeight: 700 }}>DP diterima {formatRupiah(deposit)}</Typography>}
          {ahead !== null && (
            <Typography data-testid="done-queue-ahead">
              {ahead === 0 ? 'Berikutnya dikerjakan' : `${ahead} kendaraan di depan`}
            </Typography>
          )}
        </Stack>
        <Stack sx={{ gap: 1, mt: 3 }}>
          <PaperButtons orderId={orderId} phone={phone} />
          <CustomerLinkCard order={{ id: orderId, number }} page={customerPage} />
          <Button variant="outlined" startIcon={<Camera />} data-testid="done-photos" onClick={() => close('photos')}>
            Foto kondisi kendaraan
          </Button>
          <Button variant="outlined" startIcon={<Add />} data-testid="done-next" onClick={() => close('next-vehicle')}>
            Kendaraan berikutnya
          </Button>
          <Button data-testid="done-open" onClick={() => close('order')}>
            Lihat order
          </Button>
        </Stack>
      </MaxWidthContainer>
    </Screen>
  );
}

function PaperButtons({ orderId, phone }: { orderId: string; phone: string | null }) {
  const canPrint = useCanPrint();
  const workOrder = usePrintOrShare(call.workshop.loadWorkOrder);
  const keyTag = usePrintOrShare(call.workshop.loadKeyTag);
  const checkLink = useTrackLinkCheck(orderId);
  const chat = useAction(async () => {
    // What is printed sends the order by itself.
    if ((phone !== null || !canPrint) && (await checkLink()) === undefined) return;
    const { text } = await call.workshop.loadWorkOrder(orderId);
    if (phone === null || !(await openLink(whatsAppLink(phone, text)))) await workOrder.run(orderId);
  });
  return (
    <>
      <Button
        variant="contained"
        startIcon={canPrint ? <Print /> : <Share />}
        loading={workOrder.busy}
        loadingPosition="start"
        data-testid="done-print-spk"
        onClick={() => workOrder.run(orderId)}
      >
        Cetak SPK
      </Button>
      <Button
        variant="outlined"
        startIcon={<Key />}
        loading={keyTag.busy}
        loadingPosition="start"
        data-testid="done-print-tag"
        onClick={() => keyTag.run(orderId)}
      >
        Cetak label kunci
      </Button>
      <Button variant="outlined" startIcon={<Chat />} data-testid="done-wa" onClick={() => chat.run()}>
        Kirim SPK lewat WhatsApp
      </Button>
    </>
  );
}
