import Card from '@mui/material/Card';
import Typography from '@mui/material/Typography';
import { AmountRow } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { type GoodsReceiptForm, type GoodsReceiptPreview, goodsReceiptInputFromForm } from '../goods-receipt-form.ts';

interface ReceiptTotalsProps {
  form: GoodsReceiptForm;
  preview: GoodsReceiptPreview;
}

/** What the delivery comes to as it is filled in now. */
export function ReceiptTotals({ form, preview }: ReceiptTotalsProps) {
  const { supplier, lines, taxMode } = form;
  const { discount, extraCost, paidNow } = goodsReceiptInputFromForm(form);
  const { costing, problem, subtotal, total } = preview;
  const taxTotal = costing?.taxTotal ?? 0;
  return (
    <Card data-testid="gr-totals" sx={{ px: 2, py: 1, mt: 2 }}>
      <AmountRow label="Subtotal barang" value={formatRupiah(subtotal)} />
      {discount > 0 && <AmountRow label="Diskon" value={formatRupiah(-discount)} />}
      {extraCost > 0 && <AmountRow label="Ongkir / biaya lain" value={formatRupiah(extraCost)} />}
      {taxTotal > 0 && (
        <AmountRow label={taxMode === 'INCLUSIVE' ? 'PPN (sudah termasuk)' : 'PPN'} value={formatRupiah(taxTotal)} />
      )}
      <AmountRow label="Total" value={formatRupiah(total)} strong />
      {paidNow > 0 && <AmountRow label="Sisa utang" value={formatRupiah(total - paidNow)} />}
      {problem && (
        <Typography variant="body2" color="error" role="alert">
          {problem}
        </Typography>
      )}
      {!supplier && lines.length > 0 && (
        <Typography variant="body2" color="textSecondary">
          Pilih supplier untuk menghitung total akhir.
        </Typography>
      )}
    </Card>
  );
}
