import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import { AmountRow, useClose } from 'kovani_mobile_ui';
import { paymentMethodLabel } from '../../cash/payment-methods.ts';
import { formatRupiah } from '../../core/formats.ts';
import type { RefundResult } from '../refund-sale.ts';
import { RefundNoteButton } from './refund-note-button.tsx';

export function RefundDoneSheet({ refund }: { refund: RefundResult }) {
  const close = useClose();
  const { refundId, number, method, total, receivableCredit, refundedAmount } = refund;
  return (
    <>
      <DialogTitle>Retur tersimpan</DialogTitle>
      <DialogContent>
        <AmountRow label="No. retur" value={number} />
        <AmountRow label="Total retur" value={formatRupiah(total)} strong />
        {receivableCredit > 0 && <AmountRow label="Memotong piutang" value={formatRupiah(receivableCredit)} />}
        {refundedAmount > 0 && (
          <AmountRow
            label={`Dikembalikan (${paymentMethodLabel(method)})`}
            value={formatRupiah(refundedAmount)}
            strong
          />
        )}
      </DialogContent>
      <DialogActions disableSpacing sx={{ p: 2, gap: 1, flexWrap: 'wrap', '& > *': { flexGrow: 1 } }}>
        <RefundNoteButton refundId={refundId} />
        <Button variant="contained" onClick={() => close()}>
          Selesai
        </Button>
      </DialogActions>
    </>
  );
}
