/*
 * Shows what a finished sale came to, with the receipt actions below it. Total and number are
 * always there, while change, returned excess and remaining debt each appear only above zero.
 */
import { AmountRow, LargeAmountRow } from 'kovani_mobile_ui';
import { paymentMethodLabel } from '../../cash/payment-methods.ts';
import { formatRupiah } from '../../core/formats.ts';
import type { ReadyDocument } from '../../printing/ready-document.ts';
import { ReceiptActions } from '../../sales/screens/receipt-actions.tsx';
import { DoneSheet } from '../../screen_pieces/done-sheet.tsx';
import type { SaleCheckoutResult } from '../post-sale.ts';

interface SaleDoneSheetProps {
  sale: SaleCheckoutResult;
  /** What was paid too much beforehand and goes back now. */
  excess?: { amount: number; method: string };
  /** These two as for `ReceiptActions`. */
  loadShared?: () => Promise<ReadyDocument>;
  /**
   * Passed on as it is and not awaited here, so the sheet appears while printing still goes on.
   */
  printing?: Promise<unknown>;
}

/**
 * Change and excess are separate amounts: the first comes from the sale, the second from the
 * caller, with the method by which it goes back. Both rows can show at once.
 */
export const SaleDoneSheet = ({ sale, excess, loadShared, printing }: SaleDoneSheetProps) => (
  <DoneSheet
    title="Transaksi tersimpan"
    actions={<ReceiptActions saleId={sale.saleId} loadShared={loadShared} printing={printing} />}
    doneId="sale-done"
  >
    <AmountRow label="No. transaksi" value={sale.number} />
    <AmountRow label="Total" value={formatRupiah(sale.grandTotal)} />
    {sale.changeAmount > 0 && <LargeAmountRow label="Kembalian" value={formatRupiah(sale.changeAmount)} />}
    {excess && excess.amount > 0 && (
      <LargeAmountRow
        label={`Dikembalikan (${paymentMethodLabel(excess.method)})`}
        value={formatRupiah(excess.amount)}
      />
    )}
    {sale.dueAmount > 0 && <AmountRow label="Sisa (piutang)" value={formatRupiah(sale.dueAmount)} />}
  </DoneSheet>
);
