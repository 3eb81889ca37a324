/*
 * Confirms a saved return with its number and amounts, and offers its note for printing or
 * sharing. The figures come from the saved result and are not worked out again here.
 */
import { AmountRow, LargeAmountRow } from 'kovani_mobile_ui';
import { paymentMethodLabel } from '../../cash/payment-methods.ts';
import { formatRupiah } from '../../core/formats.ts';
import { DoneSheet } from '../../screen_pieces/done-sheet.tsx';
import type { RefundResult } from '../refund-sale.ts';
import { RefundNoteButton } from './refund-note-button.tsx';

export function RefundDoneSheet({ refund }: { refund: RefundResult }) {
  // The two parts of the total are shown only above 0. When the debt takes the whole return,
  // refundedAmount is 0 and the row for money handed back is left out.
  const { refundId, number, method, total, receivableCredit, refundedAmount } = refund;
  return (
    <DoneSheet title="Retur tersimpan" actions={<RefundNoteButton refundId={refundId} />}>
      <AmountRow label="No. retur" value={number} />
      <AmountRow label="Total retur" value={formatRupiah(total)} strong />
      {receivableCredit > 0 && <AmountRow label="Memotong piutang" value={formatRupiah(receivableCredit)} />}
      {refundedAmount > 0 && (
        <LargeAmountRow label={`Dikembalikan (${paymentMethodLabel(method)})`} value={formatRupiah(refundedAmount)} />
      )}
    </DoneSheet>
  );
}
