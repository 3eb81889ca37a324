/*
 * Shows one stored sale and offers the corrections that are still open for it. The panel reads the
 * sale by id and shows either its contents or the reason why it is unavailable. The contents put
 * notices that need attention first, then the receipt, the payment proofs and the returns, with
 * the buttons fixed below. Returning and voiding each open their own screen or dialog, wait for
 * its result and then confirm it in a sheet. What a user may do comes partly from flags on the
 * sale and partly from the rights of the session.
 */
import Return from '@mui/icons-material/AssignmentReturnOutlined';
import Void from '@mui/icons-material/Block';
import Print from '@mui/icons-material/PrintOutlined';
import Share from '@mui/icons-material/ShareOutlined';
import Alert from '@mui/material/Alert';
import AlertTitle from '@mui/material/AlertTitle';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import {
  CenteredNotice,
  MaxWidthContainer,
  MinHeightScroll,
  Screen,
  SectionHeader,
  useNavigator,
} from 'kovani_mobile_ui';
import { paymentMethodLabel } from '../../cash/payment-methods.ts';
import { formatRupiah } from '../../core/formats.ts';
import { useCanPrint, usePrintOrShare } from '../../printing/screens/use-print-or-share.ts';
import { call } from '../../screen_pieces/call.ts';
import { useMay, useMayCall } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { PaymentToCheck } from '../payments-to-check.ts';
import type { RefundResult } from '../refund-sale.ts';
import type { SaleDetail, SaleRefund } from '../sale-detail.ts';
import { refundDetails } from '../transaction-text.ts';
import type { VoidRequest } from '../void-request.ts';
import { SalePaymentProofs } from './payment-proofs.tsx';
import { RefundDoneSheet } from './refund-done-sheet.tsx';
import { RefundNoteButton } from './refund-note-button.tsx';
import { RefundScreen } from './refund-screen.tsx';
import { SaleVoidDialog } from './sale-void-dialog.tsx';
import { type VoidDone, VoidDoneSheet } from './void-done-sheet.tsx';

/** One sale with all that became of it, and what can still be done about it. */
export function SaleDetailPanel({ id }: { id: string }) {
  const sale = useRead(call.sales.loadSaleDetail, id);
  // There are three cases: no result yet, a sale that cannot be shown, and a full sale. Before the
  // result this is not true either, so the notice below checks sale as well, or it would read a
  // field of nothing.
  const isAvailable = sale && !('unavailable' in sale);
  return (
    <Screen title={isAvailable && sale.number} fixed>
      {isAvailable && <SaleContents saleId={id} sale={sale} />}
      {sale && !isAvailable && <CenteredNotice>{sale.unavailable}</CenteredNotice>}
    </Screen>
  );
}

interface SaleProps {
  saleId: string;
  sale: SaleDetail;
}

function SaleContents({ saleId, sale }: SaleProps) {
  const { isVoided, voidReason, voidRequest, paymentsToCheck, receipt, refunds, voidBlockedReason } = sale;
  // The key on the payment proofs makes React start them afresh when the panel moves to another
  // sale, so no state of the earlier one carries over. The buttons stand outside the scrolling box
  // and stay in view beneath a long receipt.
  return (
    <MinHeightScroll minHeight={360}>
      <Box sx={{ flexGrow: 1, minHeight: 0, overflowY: 'auto' }}>
        <MaxWidthContainer maxWidth={560}>
          {isVoided && (
            <Alert severity="error" icon={<Void />} sx={{ mb: 2 }}>
              <AlertTitle>Transaksi dibatalkan</AlertTitle>
              Alasan: {voidReason ?? '-'}
            </Alert>
          )}
          {voidRequest && <VoidRequestNote saleId={saleId} request={voidRequest} canVoid={sale.canVoid} />}
          {paymentsToCheck.map((payment) => (
            <PaymentCheck key={payment.id} payment={payment} />
          ))}
          <ReceiptPreview receipt={receipt} />
          <SalePaymentProofs key={saleId} saleId={saleId} />
          {refunds.length > 0 && <SectionHeader title="Retur" />}
          {refunds.map((refund) => (
            <RefundCard key={refund.id} refund={refund} />
          ))}
          {voidBlockedReason && (
            <Typography variant="body2" color="textSecondary" sx={{ mt: 2 }}>
              Batalkan tidak tersedia: {voidBlockedReason}.
            </Typography>
          )}
        </MaxWidthContainer>
      </Box>
      <Box sx={{ borderTop: 1, borderColor: 'divider', bgcolor: 'background.paper' }}>
        <MaxWidthContainer maxWidth={560}>
          <Stack sx={{ gap: 1 }}>
            <CorrectionButtons saleId={saleId} sale={sale} />
            <ReceiptButtons saleId={saleId} />
          </Stack>
        </MaxWidthContainer>
      </Box>
    </MinHeightScroll>
  );
}

interface VoidRequestNoteProps {
  saleId: string;
  request: VoidRequest;
  /**
   * Taken from the sale and separate from the right to decline: whoever decides may be able to
   * refuse the request and still not be able to void the sale.
   */
  canVoid: boolean;
}

/** A cashier may not void and has asked: the owner decides here, and the cashier reads here how. */
function VoidRequestNote({ saleId, request: { requestedBy, reason, isDeclined }, canVoid }: VoidRequestNoteProps) {
  // Asks whether this user may make the very call that the decline button makes, so the button and
  // the right behind it cannot drift apart.
  const mayDecide = useMayCall()(call.sales.declineSaleVoid);
  const decline = useAction(call.sales.declineSaleVoid, 'Permintaan pembatalan ditolak');
  // The same steps as the void button at the bottom of the panel, so a request granted here also
  // goes through the dialog.
  const cancel = useVoidSale(saleId);
  const asker = requestedBy ?? 'Kasir';
  // A declined request is only told, without buttons. An open one shows either the text about
  // waiting or, for who may decide, the buttons. While declining is under way the void button is
  // disabled, so both answers cannot be started together.
  return (
    <Alert severity={isDeclined ? 'info' : 'warning'} data-testid="void-request" sx={{ mb: 2 }}>
      <AlertTitle>
        {isDeclined ? `Permintaan ${asker} untuk membatalkan ditolak` : `${asker} minta transaksi ini dibatalkan`}
      </AlertTitle>
      Alasan: {reason || '-'}
      {!isDeclined && !mayDecide && <div>Menunggu keputusan pemilik. Uang jangan dikembalikan dulu.</div>}
      {!isDeclined && mayDecide && (
        <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1, mt: 1 }}>
          {canVoid && (
            <Button variant="outlined" color="inherit" disabled={decline.busy} onClick={cancel}>
              Batalkan transaksi
            </Button>
          )}
          <Button variant="outlined" color="inherit" loading={decline.busy} onClick={() => decline.run(saleId)}>
            Tolak
          </Button>
        </Box>
      )}
    </Alert>
  );
}

/** Money that was still to arrive when the customer left. */
function PaymentCheck({ payment: { id, method, amount } }: { payment: PaymentToCheck }) {
  // Without this right the notice still appears, but says who checks the payment instead of
  // offering the button.
  const mayCheck = useMay('payments.verify');
  // Each payment to check has its own component and so its own action: confirming one does not
  // make the buttons of the others busy. The action is run with the id of the payment, not of the
  // sale.
  const confirm = useAction(call.sales.markPaymentReceived, 'Pembayaran ditandai sudah diterima');
  return (
    <Alert severity="warning" data-testid="payment-to-check" sx={{ mb: 2 }}>
      <AlertTitle>
        {paymentMethodLabel(method)} {formatRupiah(amount)} perlu dicek
      </AlertTitle>
      {mayCheck ? 'Uangnya sudah masuk rekening?' : 'Dicek oleh pemilik, manajer, atau supervisor.'}
      {mayCheck && (
        <Button
          variant="outlined"
          color="inherit"
          data-testid="payment-received"
          loading={confirm.busy}
          onClick={() => confirm.run(id)}
          sx={{ display: 'flex', mt: 1 }}
        >
          Sudah diterima
        </Button>
      )}
    </Alert>
  );
}

/** As it came out of the printer. Wide paper shows smaller on a narrow screen, for its columns must not break. */
function ReceiptPreview({ receipt }: { receipt: string }) {
  // The longest line sets the font size, in hundredths of the width of the container. With 48
  // columns, 160 / 48 gives about 3.33cqw, which is 10px in a box of 300px; 48 characters at 0.6
  // times 10px take 288px and fit. With 32 columns it would be 5cqw or 15px, so the limit of 13px
  // applies.
  const columns = Math.max(...receipt.split('\n').map(({ length }) => length));
  return (
    <Card sx={{ p: 2 }}>
      <Box sx={{ containerType: 'inline-size' }}>
        <Box
          component="pre"
          data-testid="receipt-preview"
          sx={{ width: 'fit-content', m: 0, mx: 'auto', fontFamily: 'monospace', lineHeight: 1.3 }}
          // A character of a monospaced font is some 0.6 times as wide as the font is high.
          style={{ fontSize: `min(13px, ${160 / columns}cqw)` }}
        >
          {receipt}
        </Box>
      </Box>
    </Card>
  );
}

/**
 * The sign is turned round for display: a return of 25,000 shows as minus 25,000, as money that
 * went out. An entry with a negative total therefore shows as a positive amount, and it gets no
 * note button.
 */
const RefundCard = ({ refund }: { refund: SaleRefund }) => (
  <Card sx={{ p: 2, pb: 1, mb: 1 }}>
    <Typography sx={{ fontWeight: 600 }}>
      {refund.number} · <span style={{ whiteSpace: 'nowrap' }}>{formatRupiah(-refund.total)}</span>
    </Typography>
    <Typography variant="body2" color="textSecondary" sx={{ overflowWrap: 'anywhere' }}>
      {refundDetails(refund)}
    </Typography>
    {/* None for what only undoes another. */}
    {refund.total >= 0 && <RefundNoteButton refundId={refund.id} copy />}
  </Card>
);

/** One below the other when large letters need the room. */
const sideBySide = { display: 'grid', gridTemplateColumns: 'repeat(auto-fit, minmax(min(100%, 8.5rem), 1fr))', gap: 1 };

function useVoidSale(saleId: string): () => Promise<void> {
  const { showDialog, showSheet } = useNavigator();
  return async () => {
    // The dialog gives a result only when the sale was voided. Closing it otherwise leaves done
    // empty, and no confirmation follows.
    const done = await showDialog<VoidDone>(<SaleVoidDialog saleId={saleId} />);
    if (done) await showSheet(<VoidDoneSheet {...done} />);
  };
}

function CorrectionButtons({ saleId, sale }: SaleProps) {
  const { push, showSheet } = useNavigator();
  const cancel = useVoidSale(saleId);
  const { canRefund, canVoid } = sale;
  // Without either correction the whole grid is left out, so no empty row takes up space above the
  // receipt buttons. The hooks are called before this, as their order must not depend on the sale.
  if (!canRefund && !canVoid) return null;
  const takeBack = async () => {
    // The wait lasts as long as the refund screen is open. It closes with a result once the return
    // is saved; leaving it without one shows no sheet.
    const refund = await push<RefundResult>(<RefundScreen saleId={saleId} />);
    if (refund) await showSheet(<RefundDoneSheet refund={refund} />);
  };
  return (
    <Box sx={sideBySide}>
      {canRefund && (
        <Button variant="outlined" startIcon={<Return />} onClick={takeBack}>
          Retur
        </Button>
      )}
      {canVoid && (
        <Button variant="outlined" color="error" startIcon={<Void />} onClick={cancel}>
          Batalkan
        </Button>
      )}
    </Box>
  );
}

function ReceiptButtons({ saleId }: { saleId: string }) {
  // Sharing does not depend on this. Printing stays disabled while the answer is still unknown, as
  // well as when it is no.
  const canPrint = useCanPrint();
  // Both buttons work through this one action, so while either is under way the other cannot
  // start. The receipt is requested as a copy, unlike the one offered right after the sale.
  const receipt = usePrintOrShare(() => call.sales.loadSaleReceipt(saleId, { copy: true, deviceLine: true }));
  return (
    <Box sx={sideBySide}>
      <Button variant="outlined" startIcon={<Share />} disabled={receipt.busy} onClick={() => receipt.share()}>
        Bagikan
      </Button>
      <Button
        variant="contained"
        startIcon={<Print />}
        disabled={!canPrint}
        loading={receipt.busy}
        loadingPosition="start"
        onClick={() => receipt.run()}
      >
        Cetak ulang
      </Button>
    </Box>
  );
}
