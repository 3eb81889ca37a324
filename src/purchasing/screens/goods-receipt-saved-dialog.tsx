import CheckCircle from '@mui/icons-material/CheckCircleOutlined';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import Typography from '@mui/material/Typography';
import { AmountRow, useClose } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import type { GoodsReceiptPostResult } from '../post-goods-receipt.ts';

interface GoodsReceiptSavedDialogProps {
  receipt: GoodsReceiptPostResult;
  isOnCredit: boolean;
}

/** Closes with true when somebody wants to see the whole receipt. */
export function GoodsReceiptSavedDialog({ receipt, isOnCredit }: GoodsReceiptSavedDialogProps) {
  const close = useClose<boolean>();
  const { number, total, taxTotal, paidNow, outstanding } = receipt;
  return (
    <>
      <DialogTitle sx={{ textAlign: 'center' }}>
        <CheckCircle color="success" sx={{ display: 'block', mx: 'auto', mb: 1, fontSize: 40 }} />
        Barang masuk tersimpan
      </DialogTitle>
      <DialogContent>
        <Box sx={{ maxWidth: 380, mx: 'auto' }}>
          <AmountRow label="Nomor" value={number} />
          <AmountRow label="Total" value={formatRupiah(total)} strong />
          {taxTotal >= 1 && <AmountRow label="PPN" value={formatRupiah(taxTotal)} />}
          {isOnCredit ? (
            <>
              {paidNow > 0 && <AmountRow label="Dibayar sekarang" value={formatRupiah(paidNow)} />}
              <div data-testid="gr-result-remaining">
                <AmountRow label="Sisa utang" value={formatRupiah(outstanding)} />
              </div>
            </>
          ) : (
            <AmountRow label="Pembayaran" value="Lunas" />
          )}
          <Typography color="textSecondary" sx={{ mt: 1 }}>
            Stok dan modal (HPP) barang sudah diperbarui.
          </Typography>
        </Box>
      </DialogContent>
      <DialogActions>
        <Button data-testid="gr-result-detail" onClick={() => close(true)}>
          Lihat rincian
        </Button>
        <Button variant="contained" data-testid="gr-result-done" onClick={() => close(false)}>
          Selesai
        </Button>
      </DialogActions>
    </>
  );
}
