import Debt from '@mui/icons-material/RequestQuoteOutlined';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { AmountRow, MaxWidthContainer, SectionHeader } from 'kovani_mobile_ui';
import { scaleMilli } from '../../catalog/quantities.ts';
import { formatDayMonthTime } from '../../core/dates.ts';
import { debtStatusWord } from '../../core/debts.ts';
import { formatLongDate } from '../../core/due-dates.ts';
import { formatRupiah } from '../../core/formats.ts';
import { TextAndAmount } from '../../screen_pieces/list-row.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { goodMilli } from '../goods-receipt-costs.ts';
import type { GoodsReceiptDetail, ReceivedItem } from '../goods-receipt-detail.ts';
import { paymentTypeLabel } from '../purchase-texts.ts';
import { receivedItemDetails } from '../received-item-text.ts';

interface GoodsReceiptContentsProps {
  detail: GoodsReceiptDetail;
  onOpenPayable: (payableId: string) => void;
}

/** What came, what it cost and how it is paid. */
export function GoodsReceiptContents({ detail, onOpenPayable }: GoodsReceiptContentsProps) {
  const { receipt, items } = detail;
  const { supplierName, at, supplier_invoice_no, userName, note } = receipt;
  return (
    <MaxWidthContainer maxWidth={840}>
      <Card sx={{ px: 2, py: 1 }}>
        <AmountRow label="Supplier" value={supplierName} />
        <AmountRow label="Waktu" value={formatDayMonthTime(at)} />
        {supplier_invoice_no && <AmountRow label="No. nota supplier" value={supplier_invoice_no} />}
        {userName && <AmountRow label="Dicatat oleh" value={userName} />}
        {note && <AmountRow label="Catatan" value={note} />}
      </Card>
      <SectionHeader title={`Barang (${items.length})`} />
      <LongList rows={items} idOf={(item) => item.id}>
        {(item) => <ReceivedItemRow item={item} />}
      </LongList>
      <Card sx={{ px: 2, py: 1, mt: 2 }}>
        <Totals receipt={receipt} />
      </Card>
      <SectionHeader title="Pembayaran" />
      <Card sx={{ px: 2, py: 1 }}>
        <Payment detail={detail} onOpenPayable={onOpenPayable} />
      </Card>
    </MaxWidthContainer>
  );
}

const ReceivedItemRow = ({ item }: { item: ReceivedItem }) => (
  <Stack sx={{ px: 2, py: 1, borderBottom: 1, borderColor: 'divider' }}>
    <TextAndAmount amount={formatRupiah(scaleMilli(item.unitCost, goodMilli(item)))}>
      <Typography>{item.label}</Typography>
      <Typography variant="body2" color="textSecondary">
        {receivedItemDetails(item)}
      </Typography>
    </TextAndAmount>
  </Stack>
);

function Totals({ receipt }: Pick<GoodsReceiptDetail, 'receipt'>) {
  const { subtotal, discount, extra_cost, tax_total, total } = receipt;
  return (
    <>
      <AmountRow label="Subtotal barang" value={formatRupiah(subtotal)} />
      {discount > 0 && <AmountRow label="Diskon" value={formatRupiah(-discount)} />}
      {extra_cost > 0 && <AmountRow label="Ongkir / biaya lain" value={formatRupiah(extra_cost)} />}
      {tax_total > 0 && <AmountRow label="PPN" value={formatRupiah(tax_total)} />}
      <AmountRow label="Total" value={formatRupiah(total)} strong />
      <Typography variant="body2" color="textSecondary">
        Modal akhir = harga beli setelah diskon, ongkir, dan PPN dibagi ke tiap barang. Angka ini yang masuk ke HPP
        rata-rata.
      </Typography>
    </>
  );
}

function Payment({ detail, onOpenPayable }: GoodsReceiptContentsProps) {
  const { receipt, payable, mayOpenPayable } = detail;
  const { payment_type, accountName, due_date } = receipt;
  if (payment_type === 'CASH') return <AmountRow label="Lunas" value={accountName ? `dari ${accountName}` : '-'} />;
  return (
    <>
      <AmountRow label="Cara bayar" value={paymentTypeLabel(payment_type)} />
      {due_date && <AmountRow label="Jatuh tempo" value={formatLongDate(due_date)} />}
      {payable && (
        <>
          <AmountRow label="Sudah dibayar" value={formatRupiah(payable.paid_amount)} />
          {payable.status === 'OPEN' ? (
            <AmountRow
              label="Sisa utang"
              value={formatRupiah(payable.amount - payable.paid_amount)}
              strong
              color="error.main"
            />
          ) : (
            <AmountRow label="Status" value={debtStatusWord(payable.status)} strong />
          )}
          {mayOpenPayable && (
            <Button
              variant="outlined"
              fullWidth
              startIcon={<Debt />}
              data-testid="receipt-payable"
              onClick={() => onOpenPayable(payable.id)}
              sx={{ my: 1 }}
            >
              Lihat utang {payable.number}
            </Button>
          )}
        </>
      )}
    </>
  );
}
