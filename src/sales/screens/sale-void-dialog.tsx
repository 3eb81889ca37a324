import Alert from '@mui/material/Alert';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose, useStayOpen } from 'kovani_mobile_ui';
import { validationError } from '../../core/errors.ts';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { withWholeNumbers } from '../../screen_pieces/list-row.tsx';
import { SaveButton } from '../../screen_pieces/save-button.tsx';
import {
  completeApproval,
  emptyApproval,
  SupervisorApprovalPanel,
} from '../../screen_pieces/supervisor-approval-panel.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { isReasonGiven } from '../correction-reason.ts';
import { MoneyOutRows, type VoidDone } from './void-done-sheet.tsx';

/** Voids a sale and closes with what follows from it, or asks the owner to. */
export function SaleVoidDialog({ saleId }: { saleId: string }) {
  const close = useClose<VoidDone>();
  const sale = useRead(call.sales.loadVoidDialog, saleId);
  const { showMessage } = useFeedback();
  const form = useForm(
    { reason: sale?.requestedReason ?? '', approval: emptyApproval },
    async ({ reason, approval }) => {
      if (!isReasonGiven(reason)) throw validationError('Isi alasan pembatalan (minimal 3 huruf)', 'reason');
      const money = await call.sales.voidSale(saleId, reason, sale?.mayVoid ? null : completeApproval(approval));
      close({ money, orderNumber: sale?.orderNumber ?? null });
    },
  );
  const { busy } = form;
  useStayOpen(busy);
  if (!sale) return null;

  const { number, grandTotal, money, hasCustomer, mayVoid, mayRequest, isRequested } = sale;
  const askOwner = async ({ reason }: { reason: string }) => {
    await call.sales.requestSaleVoid(saleId, reason);
    close();
    showMessage('Permintaan pembatalan dikirim ke pemilik');
  };
  const moneyReturn = money.length > 0 ? 'uang keluar dari kas/rekening, ' : '';
  const creditReturn = hasCustomer ? 'saldo & poin pelanggan dikembalikan, ' : '';
  return (
    <>
      <DialogTitle>Batalkan {withWholeNumbers(number)}?</DialogTitle>
      <DialogContent ref={form.ref}>
        {isRequested && (
          <Alert severity="info" sx={{ mb: 2 }}>
            Permintaan pembatalan sudah dikirim — menunggu keputusan pemilik.
          </Alert>
        )}
        <Typography>
          Seluruh transaksi {formatRupiah(grandTotal)} dibatalkan: {moneyReturn}stok barang kembali, {creditReturn}dan
          struk ditandai DIBATALKAN.
        </Typography>
        {!mayVoid && (
          <Typography sx={{ mt: 1 }}>Hanya sebagian kembali? Pakai Retur, dengan PIN supervisor.</Typography>
        )}
        <Box sx={{ mt: 1 }}>
          <MoneyOutRows money={money} />
        </Box>
        <TextField
          label="Alasan pembatalan"
          placeholder="mis. salah input barang"
          {...form.field('reason')}
          slotProps={{ htmlInput: { autoCapitalize: 'sentences' } }}
          sx={{ mt: 2 }}
        />
        {!mayVoid && <SupervisorApprovalPanel reason="Anda tidak punya hak batal/retur." form={form} />}
      </DialogContent>
      <DialogActions disableSpacing sx={{ p: 2, gap: 1, flexWrap: 'wrap', '& > *': { flexGrow: 1 } }}>
        <Button disabled={busy} onClick={() => close()}>
          Kembali
        </Button>
        {mayRequest && (
          <Button disabled={busy} onClick={() => form.submit(askOwner)}>
            Minta ke pemilik
          </Button>
        )}
        <SaveButton color="error" busy={busy} busyText="Memproses…" onClick={() => form.submit()}>
          Batalkan transaksi
        </SaveButton>
      </DialogActions>
    </>
  );
}
