import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { useState } from 'react';
import { call } from '../../core/screens/call.ts';
import { FormDialog } from '../../core/screens/form-dialog.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import { type Cart, emptyCart } from '../cart.ts';
import { documentFromCart } from '../cart-document.ts';
import { changeCart } from './open-cart.ts';

/** Puts the cart aside under a name that tells whose it is. Closes with true once the counter is free. */
export function HoldCartDialog({ cart }: { cart: Cart }) {
  const close = useClose<boolean>();
  const { heldSale } = cart;
  const [label, setLabel] = useState(heldSale?.label ?? '');
  const hold = useAction(async () => {
    await call.pos.holdSale(documentFromCart(cart), heldSale?.id ?? null, label);
    changeCart(() => emptyCart);
    close(true);
  }, 'Transaksi ditahan');
  return (
    <FormDialog title="Tahan transaksi" submitLabel="Tahan" busy={hold.busy} onSubmit={hold.run}>
      <TextField
        label="Label (opsional)"
        placeholder="mis. Ibu baju merah"
        autoFocus
        value={label}
        onChange={(event) => setLabel(event.target.value)}
        slotProps={{ htmlInput: { maxLength: 80, autoCapitalize: 'sentences' } }}
      />
    </FormDialog>
  );
}
