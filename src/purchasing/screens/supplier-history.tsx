import GoodsIn from '@mui/icons-material/MoveToInboxOutlined';
import Debt from '@mui/icons-material/RequestQuoteOutlined';
import Box from '@mui/material/Box';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { SectionHeader, useNavigator } from 'kovani_mobile_ui';
import type { ReactNode } from 'react';
import { formatDayMonthTime } from '../../core/dates.ts';
import { formatLongDate } from '../../core/due-dates.ts';
import { formatRupiah } from '../../core/formats.ts';
import { ListRow, pageWideLists, TextAndAmount } from '../../screen_pieces/list-row.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { paymentTypeLabel } from '../purchase-texts.ts';
import type { SupplierDetail, SupplierPayable, SupplierProduct, SupplierReceipt } from '../supplier-detail.ts';
import { GoodsReceiptPanel, PayablePanel } from './purchase-documents.tsx';

/** What a supplier is owed, what they brought, and at what prices. */
export function SupplierHistory({ detail }: { detail: SupplierDetail }) {
  const { push } = useNavigator();
  const { products, receipts, openPayables } = detail;
  return (
    <>
      {openPayables && (
        <Section title={`Utang belum lunas (${openPayables.length})`} rows={openPayables} empty="Tidak ada utang.">
          {(payable) => <PayableItem payable={payable} onClick={() => push(<PayablePanel id={payable.id} />)} />}
        </Section>
      )}
      <Section title={`Barang masuk (${receipts.length})`} rows={receipts} empty="Belum ada barang masuk.">
        {(receipt) => <ReceiptItem receipt={receipt} onClick={() => push(<GoodsReceiptPanel id={receipt.id} />)} />}
      </Section>
      {/* Last, for there may be hundreds. */}
      <Section
        title={`Barang yang biasa dibeli (${products.length})`}
        rows={products.map((product) => ({ ...product, id: product.variantId }))}
        empty="Akan terisi otomatis setelah barang masuk pertama dari supplier ini."
      >
        {(product) => <ProductItem product={product} />}
      </Section>
    </>
  );
}

interface SectionProps<Item> {
  title: string;
  rows: readonly Item[];
  empty: string;
  children: (row: Item) => ReactNode;
}

const Section = <Item extends { id: string }>({ title, rows, empty, children }: SectionProps<Item>) => (
  <section>
    <SectionHeader title={title} />
    {rows.length === 0 && <Typography color="textSecondary">{empty}</Typography>}
    <Box sx={{ mx: -2, ...pageWideLists }}>
      <LongList rows={rows} idOf={({ id }) => id}>
        {children}
      </LongList>
    </Box>
  </section>
);

const PayableItem = ({ payable, onClick }: { payable: SupplierPayable; onClick: () => void }) => (
  <ListRow
    icon={<Debt />}
    title={payable.number}
    details={payable.dueDate ? `Jatuh tempo ${formatLongDate(payable.dueDate)}` : 'Tanpa jatuh tempo'}
    amount={formatRupiah(payable.rest)}
    data-testid={`supplier-payable-${payable.number}`}
    onClick={onClick}
  />
);

const ReceiptItem = ({ receipt, onClick }: { receipt: SupplierReceipt; onClick: () => void }) => (
  <ListRow
    icon={<GoodsIn />}
    title={receipt.number}
    details={[
      formatDayMonthTime(receipt.at),
      paymentTypeLabel(receipt.paymentType),
      receipt.supplierInvoiceNo && `nota ${receipt.supplierInvoiceNo}`,
    ]
      .filter(Boolean)
      .join(' · ')}
    amount={formatRupiah(receipt.total)}
    data-testid={`supplier-receipt-${receipt.number}`}
    onClick={onClick}
  />
);

const ProductItem = ({ product: { label, supplierSku, sku, updatedAt, lastPrice } }: { product: SupplierProduct }) => (
  <Stack sx={{ px: 2, py: 1, borderBottom: 1, borderColor: 'divider' }}>
    <TextAndAmount
      amount={
        <>
          {formatRupiah(lastPrice)}
          <Typography variant="body2" color="textSecondary">
            harga terakhir
          </Typography>
        </>
      }
    >
      <Typography>{label}</Typography>
      <Typography variant="body2" color="textSecondary">
        {[
          supplierSku && `Kode supplier ${supplierSku}`,
          sku && `SKU ${sku}`,
          `diperbarui ${formatDayMonthTime(updatedAt)}`,
        ]
          .filter(Boolean)
          .join(' · ')}
      </Typography>
    </TextAndAmount>
  </Stack>
);
