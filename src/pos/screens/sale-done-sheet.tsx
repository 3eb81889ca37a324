import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import { AmountRow, useClose } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { ReceiptActions } from '../../sales/screens/receipt-actions.tsx';
import type { SaleCheckoutResult } from '../post-sale.ts';

export function SaleDoneSheet({ sale }: { sale: SaleCheckoutResult }) {
  const close = useClose();
  return (
    <>
      <DialogTitle>Transaksi tersimpan</DialogTitle>
      <DialogContent>
        <AmountRow label="No. transaksi" value={sale.number} />
        <AmountRow label="Total" value={formatRupiah(sale.grandTotal)} />
        {sale.changeAmount > 0 && <AmountRow label="Kembalian" value={formatRupiah(sale.changeAmount)} strong />}
        {sale.dueAmount > 0 && <AmountRow label="Sisa (piutang)" value={formatRupiah(sale.dueAmount)} />}
      </DialogContent>
      <DialogActions disableSpacing sx={{ p: 2, gap: 1, flexWrap: 'wrap', '& > *': { flexGrow: 1 } }}>
        <ReceiptActions saleId={sale.saleId} />
        <Button variant="contained" data-testid="sale-done" onClick={() => close()}>
          Selesai
        </Button>
      </DialogActions>
    </>
  );
}
