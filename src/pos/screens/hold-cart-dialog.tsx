/*
 * Stores the open cart as a held sale and only then empties the counter, so the goods are not lost
 * if storing fails.
 */
import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { type Cart, emptyCart } from '../cart.ts';
import { documentFromCart } from '../cart-document.ts';
import { changeCart } from './open-cart.ts';

/** Puts the cart aside under a name that tells whose it is. Closes with true once the counter is free. */
export function HoldCartDialog({ cart }: { cart: Cart }) {
  const close = useClose<boolean>();
  const { heldSale } = cart;
  const form = useForm(
    { label: heldSale?.label ?? '' },
    async ({ label }) => {
      // A cart that was taken up from a held sale sends that sale's id along; null says that it
      // has none yet. The label field starts from the earlier label in the same way.
      await call.pos.holdSale(documentFromCart(cart), heldSale?.id ?? null, label);
      // Must return emptyCart itself and not a copy: changeCart compares by identity, and only
      // then drops the payment key, so that the next cart gets a new one.
      changeCart(() => emptyCart);
      close(true);
    },
    { savedText: 'Transaksi ditahan' },
  );
  return (
    <FormDialog form={form} title="Tahan transaksi" submitLabel="Tahan">
      <TextField
        label="Label (opsional)"
        placeholder="mis. Ibu baju merah"
        autoFocus
        {...form.field('label')}
        slotProps={{ htmlInput: { maxLength: 80, autoCapitalize: 'sentences' } }}
      />
    </FormDialog>
  );
}
