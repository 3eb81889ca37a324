import ChevronRight from '@mui/icons-material/ChevronRight';
import GoodsIn from '@mui/icons-material/MoveToInboxOutlined';
import Pay from '@mui/icons-material/PaymentsOutlined';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import Typography from '@mui/material/Typography';
import { AmountRow, MaxWidthContainer, SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { formatLongDate } from '../../core/due-dates.ts';
import { formatRupiah } from '../../core/formats.ts';
import { ListRow } from '../../core/screens/list-row.tsx';
import type { PayableDetail, PayablePaymentRow } from '../payable-detail.ts';
import type { PayableRow } from '../payable-rows.ts';
import { payableStatusWord } from '../purchase-texts.ts';
import { PayablePaymentDialog } from './payable-payment-dialog.tsx';

interface PayableContentsProps {
  detail: PayableDetail;
  onOpenReceipt: (receiptId: string) => void;
}

/** What is owed, what has been paid of it, and the way to pay the rest. */
export function PayableContents({ detail, onOpenReceipt }: PayableContentsProps) {
  const { payable, receipt, payments, mayPay, mayOpenReceipt } = detail;
  return (
    <MaxWidthContainer maxWidth={840}>
      <Card variant="outlined" sx={{ px: 2, py: 1, mb: 2 }}>
        <Facts payable={payable} />
      </Card>
      {payable.status === 'OPEN' && <Paying payable={payable} mayPay={mayPay} />}
      {receipt && (
        <ListRow
          icon={<GoodsIn />}
          title={`Barang masuk ${receipt.number}`}
          details={`${formatDayMonthTime(receipt.at)} · ${formatRupiah(receipt.total)}`}
          amount={mayOpenReceipt && <ChevronRight />}
          data-testid="payable-receipt"
          onClick={() => mayOpenReceipt && onOpenReceipt(receipt.id)}
          sx={{ gap: 1, mt: 1, mx: -2 }}
        />
      )}
      <SectionHeader title="Riwayat pembayaran" />
      {payments.length === 0 && <Typography color="textSecondary">Belum ada pembayaran.</Typography>}
      {payments.map((payment) => (
        <PaymentCard key={payment.id} payment={payment} />
      ))}
    </MaxWidthContainer>
  );
}

function Paying({ payable, mayPay }: { payable: PayableRow; mayPay: boolean }) {
  const { showDialog } = useNavigator();
  return mayPay ? (
    <Button
      variant="contained"
      fullWidth
      startIcon={<Pay />}
      data-testid="payable-pay"
      onClick={() => showDialog(<PayablePaymentDialog payable={payable} />)}
    >
      Bayar
    </Button>
  ) : (
    <Typography variant="body2" color="textSecondary">
      Pembayaran utang dicatat oleh pemilik atau admin.
    </Typography>
  );
}

function Facts({ payable }: { payable: PayableRow }) {
  const { supplierName, supplierInvoiceNo, at, dueDate, daysOverdue, amount, paidAmount, status } = payable;
  const lateColor = daysOverdue > 0 ? 'error.main' : undefined;
  return (
    <>
      <AmountRow label="Supplier" value={supplierName} />
      {supplierInvoiceNo && <AmountRow label="No. nota supplier" value={supplierInvoiceNo} />}
      <AmountRow label="Tanggal" value={formatDayMonthTime(at)} />
      <AmountRow label="Jatuh tempo" value={dueDate ? formatLongDate(dueDate) : 'Tidak ditentukan'} color={lateColor} />
      {daysOverdue > 0 && <AmountRow label="Keterlambatan" value={`${daysOverdue} hari`} color={lateColor} />}
      <AmountRow label="Jumlah utang" value={formatRupiah(amount)} />
      <AmountRow label="Sudah dibayar" value={formatRupiah(paidAmount)} />
      <div data-testid="payable-remaining">
        {status === 'OPEN' ? (
          <AmountRow label="Sisa" value={formatRupiah(amount - paidAmount)} strong />
        ) : (
          <AmountRow label="Status" value={payableStatusWord(status)} strong />
        )}
      </div>
    </>
  );
}

function PaymentCard({ payment }: { payment: PayablePaymentRow }) {
  const { at, amount, kind, accountName, userName, note } = payment;
  return (
    <Card variant="outlined" sx={{ px: 2, py: 1, mb: 1 }}>
      <Typography sx={{ fontWeight: 600 }}>
        {kind === 'CREDIT_NOTE' ? 'Potong retur' : 'Bayar'} · {formatRupiah(amount)}
      </Typography>
      <Typography variant="body2" color="textSecondary">
        {[formatDayMonthTime(at), accountName, userName, note].filter(Boolean).join(' · ')}
      </Typography>
    </Card>
  );
}
