/*
 * Handles the photos that prove a payment, both before its sale exists and after. While the
 * customer pays, the field hands a picked photo to its parent, which owns it. Once the sale is
 * posted, the save hook waits for that photo and stores it under the new sale id. For a stored
 * sale, a card reads the payments that can have a proof and gives each a row, which opens the
 * photo it has or takes a new one for that payment. Field and rows draw their photo with the same
 * thumbnail.
 */
import AddPhoto from '@mui/icons-material/AddPhotoAlternateOutlined';
import Receipt from '@mui/icons-material/ReceiptLongOutlined';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { paymentMethodLabel } from '../../cash/payment-methods.ts';
import { formatRupiah } from '../../core/formats.ts';
import type { PickedPhoto } from '../../platform/photos.ts';
import { call } from '../../screen_pieces/call.ts';
import { reportError } from '../../screen_pieces/error-reports.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { type ChosenPhotos, usePhotoPicker } from '../../screen_pieces/photo-picker.tsx';
import { PhotoPicture } from '../../screen_pieces/photo-picture.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { proofSummary } from '../payment-proofs/payment-proof.ts';
import type { ProvablePayment } from '../payment-proofs/sale-proofs.ts';
import { PaymentProofViewer } from './payment-proof-viewer.tsx';

interface PaymentProofFieldProps {
  photo: PickedPhoto | null;
  /**
   * The photo picker runs through this holder, and what its add returns decides whether the parent
   * hears of a new photo.
   */
  chosen: ChosenPhotos<PickedPhoto>;
  onChange: (photo: PickedPhoto | null) => void;
}

/** Takes the photo while the customer still pays; the sale that it belongs to comes later. */
export function PaymentProofField({ photo, chosen, onChange }: PaymentProofFieldProps) {
  const pickPhoto = usePhotoPicker();
  // Serves both the first photo and its replacement. When add yields nothing, onChange is not
  // called, so the photo already held stays; only the Hapus button passes null.
  const pick = async () => {
    const picked = await chosen.add(pickPhoto);
    if (picked) onChange(picked);
  };
  return (
    <Stack direction="row" sx={{ gap: 1.5, py: 1, alignItems: 'center' }}>
      {photo ? (
        <>
          <ProofThumbnail photo={photo.bytes} size={56} />
          <Box>
            <Typography>Foto bukti siap disimpan</Typography>
            <Button data-testid="proof-replace" onClick={pick} sx={{ ml: -1 }}>
              Ganti
            </Button>
            <Button data-testid="proof-remove" onClick={() => onChange(null)}>
              Hapus
            </Button>
          </Box>
        </>
      ) : (
        <>
          <Typography sx={{ flexGrow: 1 }}>Foto bukti bayar (tidak wajib)</Typography>
          <Button
            variant="outlined"
            data-testid="proof-add"
            startIcon={<AddPhoto />}
            onClick={pick}
            sx={{ flexShrink: 0 }}
          >
            Foto bukti
          </Button>
        </>
      )}
    </Stack>
  );
}

/** Keeps the photo once its sale is posted. When that fails the sale stands, and the cashier hears what to do. */
export function useSaveProofAfterSale(): (saleId: string, photo: Promise<PickedPhoto | null>) => Promise<void> {
  const { showMessage } = useFeedback();
  // The photo arrives as a promise, so the caller can start this before the photo is ready. The
  // wait stands inside the try, so a photo that fails to arrive gets the same message as one that
  // fails to save.
  return async (saleId, chosen) => {
    try {
      const photo = await chosen;
      // Null means that there is no photo: nothing is sent and nothing is shown. No payment id
      // goes along here, unlike in the rows below.
      if (photo) await call.sales.savePaymentProof(saleId, photo);
    } catch (error) {
      // The error ends here and is not thrown again, so a caller that awaits this does not take
      // the posted sale for a failed one.
      reportError('shown', error);
      showMessage('Transaksi tersimpan, foto bukti gagal disimpan. Tambahkan lagi dari detail transaksi.');
    }
  };
}

/** The photos that prove the payments of a sale; nothing where no payment can have one. */
export function SalePaymentProofs({ saleId }: { saleId: string }) {
  const proofs = useRead(call.sales.loadSalePaymentProofs, saleId);
  // Until the read has a result, and when its list of payments is empty, even the section header
  // is left out.
  if (!proofs || proofs.payments.length === 0) return null;
  const { payments, mayChange } = proofs;
  return (
    <>
      <SectionHeader title="Bukti bayar" />
      <Card>
        {payments.map((payment) => (
          <PaymentProofRow
            key={payment.id}
            saleId={saleId}
            payment={payment}
            isOnly={payments.length === 1}
            mayChange={mayChange}
          />
        ))}
      </Card>
    </>
  );
}

interface PaymentProofRowProps {
  saleId: string;
  payment: ProvablePayment;
  /**
   * With one payment there is nothing to tell apart, so the row shows a general name; with two or
   * more it shows the method and amount instead.
   */
  isOnly: boolean;
  mayChange: boolean;
}

function PaymentProofRow({ saleId, payment, isOnly, mayChange }: PaymentProofRowProps) {
  const { id, method, amount, proof } = payment;
  const { push } = useNavigator();
  const pickPhoto = usePhotoPicker();
  // The payment id goes along so that the photo is kept for the payment of this row. A sale paid
  // partly in cash and partly by transfer could otherwise not tell which of the two it proves.
  const save = useAction((photo: PickedPhoto) => call.sales.savePaymentProof(saleId, photo, id), 'Foto bukti disimpan');
  const add = async () => {
    // The photo is picked before the action runs, so the busy state of the button covers the
    // saving and not the time spent choosing. Without a photo the action does not start.
    const photo = await pickPhoto();
    if (photo) await save.run(photo);
  };
  const name = proof ? 'Foto bukti bayar' : 'Bukti bayar';
  // The click on the row and the button that adds a photo exclude each other, since both depend on
  // proof. A click that bubbles up from the add button therefore finds no handler on the row,
  // while one from Lihat relies on the row to open the viewer.
  return (
    <Stack
      direction="row"
      data-testid={`proof-row-${id}`}
      // The whole row opens the photo; the button in it is for the eye and the keyboard.
      onClick={proof ? () => push(<PaymentProofViewer proof={proof} mayChange={mayChange} />) : undefined}
      sx={{ gap: 1.5, p: 1.5, alignItems: 'center', flexWrap: 'wrap', cursor: proof ? 'pointer' : undefined }}
    >
      <ProofThumbnail photo={proof?.photo} size={48} />
      <Stack sx={{ flex: '1 1 140px' }}>
        <Typography>{isOnly ? name : `${paymentMethodLabel(method)} · ${formatRupiah(amount)}`}</Typography>
        <Typography variant="body2" color="textSecondary">
          {proofSummary(proof)}
        </Typography>
      </Stack>
      {proof && <Button data-testid={`proof-view-${id}`}>Lihat</Button>}
      {!proof && mayChange && (
        <Button
          data-testid={`proof-add-${id}`}
          startIcon={<AddPhoto />}
          loading={save.busy}
          loadingPosition="start"
          onClick={add}
          sx={{ ml: 'auto' }}
        >
          Tambah foto bukti
        </Button>
      )}
    </Stack>
  );
}

/**
 * A payment without a proof gives undefined here, and null is accepted too; both show the receipt
 * icon. The box has the same fixed size in either case, so the text beside it does not move when a
 * photo appears.
 */
function ProofThumbnail({ photo, size }: { photo: Uint8Array | null | undefined; size: number }) {
  return (
    <Stack
      sx={{
        width: size,
        height: size,
        borderRadius: '8px',
        overflow: 'hidden',
        alignItems: 'center',
        justifyContent: 'center',
        bgcolor: 'action.hover',
        color: 'text.secondary',
      }}
    >
      {photo ? (
        <PhotoPicture photo={photo} alt="Foto bukti bayar" sx={{ width: 1, height: 1, objectFit: 'cover' }} />
      ) : (
        <Receipt />
      )}
    </Stack>
  );
}
