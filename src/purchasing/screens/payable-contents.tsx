import ChevronRight from '@mui/icons-material/ChevronRight';
import GoodsIn from '@mui/icons-material/MoveToInboxOutlined';
import Pay from '@mui/icons-material/PaymentsOutlined';
import Button from '@mui/material/Button';
import Typography from '@mui/material/Typography';
import { AmountRow, MaxWidthContainer, useNavigator } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { formatRupiah } from '../../core/formats.ts';
import { DebtFacts, DebtPayments } from '../../screen_pieces/debt-pieces.tsx';
import { ListRow, RowList } from '../../screen_pieces/list-row.tsx';
import type { PayableDetail } from '../payable-detail.ts';
import type { PayableRow } from '../payable-rows.ts';
import { PayablePaymentDialog } from './payable-payment-dialog.tsx';

interface PayableContentsProps {
  detail: PayableDetail;
  onOpenReceipt: (receiptId: string) => void;
}

/** What is owed, what has been paid of it, and the way to pay the rest. */
export function PayableContents({ detail, onOpenReceipt }: PayableContentsProps) {
  const { payable, receipt, payments, mayPay, mayOpenReceipt } = detail;
  const { supplierName, supplierInvoiceNo } = payable;
  return (
    <MaxWidthContainer maxWidth={840}>
      <DebtFacts debt={payable} amountLabel="Jumlah utang" overpaidLabel="Lebih bayar" restId="payable-remaining">
        <AmountRow label="Supplier" value={supplierName} />
        {supplierInvoiceNo && <AmountRow label="No. nota supplier" value={supplierInvoiceNo} />}
      </DebtFacts>
      {payable.status === 'OPEN' && <Paying payable={payable} mayPay={mayPay} />}
      {receipt && (
        <RowList sx={{ mt: 2 }}>
          <ListRow
            icon={<GoodsIn />}
            title={`Barang masuk ${receipt.number}`}
            details={`${formatDayMonthTime(receipt.at)} · ${formatRupiah(receipt.total)}`}
            amount={mayOpenReceipt && <ChevronRight />}
            data-testid="payable-receipt"
            onClick={() => mayOpenReceipt && onOpenReceipt(receipt.id)}
          />
        </RowList>
      )}
      <DebtPayments payments={payments} labelOf={({ kind }) => (kind === 'CREDIT_NOTE' ? 'Potong retur' : 'Bayar')} />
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
