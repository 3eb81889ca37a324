import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import { useClose } from 'kovani_mobile_ui';

/** Leaving the cashier drops the cart; a stray tap on "back" must not. Closes with true to go on. */
export function LeaveCartDialog() {
  const close = useClose<boolean>();
  return (
    <>
      <DialogTitle>Keranjang masih berisi</DialogTitle>
      <DialogContent>Keluar dari kasir mengosongkan keranjang ini.</DialogContent>
      <DialogActions>
        <Button onClick={() => close(false)}>Batal</Button>
        <Button variant="contained" onClick={() => close(true)}>
          Kosongkan
        </Button>
      </DialogActions>
    </>
  );
}
