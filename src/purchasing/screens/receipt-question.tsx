import { shortDateText } from '../../core/dates.ts';
import { formatRupiah } from '../../core/formats.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import type { GoodsReceiptForm } from '../goods-receipt-form.ts';
import { type GoodsReceiptFormLine, isUnusuallyPriced, lineUnitCode, usualUnitCost } from '../goods-receipt-line.ts';
import type { ReceiptOfBill } from '../post-goods-receipt.ts';

/**
 * Asks about what looks wrong, as nothing takes back a delivery; null where nothing does. The main answer is to look again:
 * who is tired taps that.
 */
export function receiptQuestion({ supplier, supplierInvoiceNo, lines }: GoodsReceiptForm, known: ReceiptOfBill | null) {
  const prices = lines.filter(isUnusuallyPriced).map(priceText);
  const unpriced = lines.filter(({ unitCost, costSetByHand }) => unitCost === 0 && !costSetByHand);
  const doubts = [
    known &&
      `Nota ${supplierInvoiceNo.trim()} dari ${supplier?.name} sudah dicatat ${shortDateText(new Date(known.at))} (${known.number}). Simpan hanya bila barang ini belum masuk.`,
    unpriced.length > 0 && `Harga beli belum diisi: ${unpriced.map(({ label }) => label).join(', ')}`,
    prices.length > 0 && ['Harga beli jauh dari biasanya:', ...prices].join('\n'),
  ].filter(Boolean);
  if (doubts.length === 0) return null;
  return (
    <ConfirmDialog
      title="Sudah benar?"
      text={doubts.join('\n\n')}
      cancelLabel="Benar, simpan"
      confirmLabel="Periksa lagi"
      ids={{ cancel: 'gr-sure' }}
    />
  );
}

const priceText = (line: GoodsReceiptFormLine): string =>
  `${line.label}: ${formatRupiah(line.unitCost)} per ${lineUnitCode(line) ?? 'satuan'}, biasanya ${formatRupiah(usualUnitCost(line))}`;
