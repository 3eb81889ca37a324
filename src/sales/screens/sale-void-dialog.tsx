import Alert from '@mui/material/Alert';
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose, useStayOpen } from 'kovani_mobile_ui';
import { useState } from 'react';
import { validationError } from '../../core/errors.ts';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../core/screens/call.ts';
import { useFeedback } from '../../core/screens/feedback.tsx';
import { SaveButton } from '../../core/screens/save-button.tsx';
import {
  completeApproval,
  emptyApproval,
  SupervisorApprovalPanel,
} from '../../core/screens/supervisor-approval-panel.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import { useRead } from '../../core/screens/use-read.ts';
import { isReasonGiven } from '../correction-reason.ts';

/** Voids a sale, or asks the owner to. */
export function SaleVoidDialog({ saleId }: { saleId: string }) {
  const close = useClose();
  const sale = useRead(call.sales.loadVoidDialog, saleId);
  const [reason, setReason] = useState('');
  const [approval, setApproval] = useState(emptyApproval);
  const { showMessage } = useFeedback();
  // One action for both ways out: the second takes back what the first was refused with.
  const finish = useAction(async (work: () => Promise<unknown>, doneText: string) => {
    await work();
    close();
    showMessage(doneText);
  });
  useStayOpen(finish.busy);
  if (!sale) return null;

  const { number, grandTotal, hasCustomer, mayVoid, mayRequest, isRequested } = sale;
  const voidSale = async () => {
    if (!isReasonGiven(reason)) throw validationError('Isi alasan pembatalan (minimal 3 huruf)');
    await call.sales.voidSale(saleId, reason, mayVoid ? null : completeApproval(approval));
  };
  const askOwner = () => call.sales.requestSaleVoid(saleId, reason);
  const creditReturn = hasCustomer ? 'saldo & poin pelanggan dikembalikan, ' : '';
  return (
    <>
      <DialogTitle>Batalkan {number}?</DialogTitle>
      <DialogContent>
        {isRequested && (
          <Alert severity="info" sx={{ mb: 2 }}>
            Permintaan pembatalan sudah dikirim — menunggu keputusan pemilik.
          </Alert>
        )}
        <Typography>
          Seluruh transaksi {formatRupiah(grandTotal)} dibatalkan: uang keluar dari kas/rekening, stok barang kembali,{' '}
          {creditReturn}dan struk ditandai DIBATALKAN.
        </Typography>
        <TextField
          label="Alasan pembatalan"
          placeholder="mis. salah input barang"
          value={reason}
          onChange={(event) => setReason(event.target.value)}
          slotProps={{ htmlInput: { autoCapitalize: 'sentences' } }}
          sx={{ mt: 2 }}
        />
        {!mayVoid && (
          <SupervisorApprovalPanel
            reason="Anda tidak punya hak batal/retur."
            approval={approval}
            onChanged={setApproval}
          />
        )}
      </DialogContent>
      <DialogActions disableSpacing sx={{ p: 2, gap: 1, flexWrap: 'wrap', '& > *': { flexGrow: 1 } }}>
        <Button disabled={finish.busy} onClick={() => close()}>
          Kembali
        </Button>
        {mayRequest && (
          <Button
            disabled={finish.busy}
            onClick={() => finish.run(askOwner, 'Permintaan pembatalan dikirim ke pemilik')}
          >
            Minta ke pemilik
          </Button>
        )}
        <SaveButton
          color="error"
          busy={finish.busy}
          busyText="Memproses…"
          onClick={() => finish.run(voidSale, 'Transaksi dibatalkan')}
        >
          Batalkan transaksi
        </SaveButton>
      </DialogActions>
    </>
  );
}
