/*
 * Runs one sale at the counter from picking goods to the receipt. Goods and codes change the
 * shared open cart, which lives outside this component in openSale, and the payment sheet gets
 * that cart together with its payment key. A posted sale, whether it was just paid or is found
 * again by its key when the screen opens, ends in the same closing steps. The only state held here
 * is which side a narrow screen shows.
 */
import Box from '@mui/material/Box';
import Stack from '@mui/material/Stack';
import Tab from '@mui/material/Tab';
import Tabs from '@mui/material/Tabs';
import { Screen, useLeaveCheck, useNavigator, useWideLayout } from 'kovani_mobile_ui';
import { Activity, useState } from 'react';
import { useCashCheck } from '../../cash/screens/use-cash-check.tsx';
import { call } from '../../screen_pieces/call.ts';
import { CodeScanScreen } from '../../screen_pieces/code-scan-screen.tsx';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useDraft } from '../../screen_pieces/drafts.ts';
import { useScanner } from '../../screen_pieces/scanner-keys.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { emptyCart } from '../cart.ts';
import type { SaleCheckoutResult } from '../post-sale.ts';
import { CartPanel, cartPanelWidth } from './cart-panel.tsx';
import { changeCart, clearSoldCart, openSale } from './open-cart.ts';
import { PaymentSheet } from './payment-sheet.tsx';
import { ProductPanel } from './product-panel.tsx';
import { SaleDoneSheet } from './sale-done-sheet.tsx';
import { useAddGoods } from './use-add-goods.tsx';
import { HeldSalesButton, useHeldSales } from './use-held-sales.tsx';

type Panel = 'goods' | 'cart';

/** Sells over the counter: goods on one side, the cart on the other, or one behind the other on a phone. */
export function CashierScreen() {
  const { push, showDialog, showSheet } = useNavigator();
  const isWide = useWideLayout();
  const [panel, setPanel] = useState<Panel>('goods');
  const { addGoods, takeCode } = useAddGoods();
  const ensureCanTakeCash = useCashCheck();
  const { holdCart, takeUpCart } = useHeldSales();

  // The order matters. clearSoldCart empties the cart but keeps the payment key while the receipt
  // is open, so a page lost at that point can still find the sale by its key. Only after the sheet
  // is closed does changeCart with emptyCart drop the key too.
  const finishSale = async (sale: SaleCheckoutResult) => {
    clearSoldCart();
    setPanel('goods');
    await showSheet(<SaleDoneSheet sale={sale} />);
    changeCart(() => emptyCart);
  };
  // A sale that was already under way brings the cart side to the front; if its key turns out to
  // be posted, finishSale clears the cart and goes back to the goods.
  const { cart } = useDraft(openSale, async ({ paymentKey }) => {
    setPanel('cart');
    // The page may have been lost after the sale was posted and before anybody saw it.
    const sale = await call.pos.findPostedSale(paymentKey);
    if (sale) await finishSale(sale);
  });
  // The answers are turned round here: the cancel button of the question reads "Kosongkan", so an
  // explicit false is what gives up the cart. The strict comparison makes a dialog that closes
  // without an answer count as staying.
  useLeaveCheck(cart.lines.length > 0, async () => (await showDialog<boolean>(leaveQuestion)) === false);

  useScanner({ read: takeCode });
  // The camera screen, the scanner and the product panel share takeCode, so a code is handled
  // alike wherever it was read.
  const openScanner = () => push(<CodeScanScreen title="Scan barang / kartu member" onCode={takeCode} />);
  // From the tap to the receipt: a second tap must not open a second payment for the same goods.
  const pay = useAction(async () => {
    // Comes before the sheet opens; a refusal ends the payment with the cart as it was.
    if (!(await ensureCanTakeCash())) return;
    // Read after the wait above and not from the render, so the sheet gets the cart and key as
    // they are now, as one pair.
    const sale = await showSheet<SaleCheckoutResult>(<PaymentSheet {...openSale.current()} />);
    // Without a result the cart and its key stay, and the next attempt at the same cart carries
    // the same key.
    if (sale) await finishSale(sale);
  });

  // The side changes only if the cart was really put aside; after a cancelled dialog the cashier
  // still sees the cart.
  const hold = async () => {
    if (await holdCart()) setPanel('goods');
  };
  const takeUp = async () => {
    if (await takeUpCart()) setPanel('cart');
  };

  // On a wide layout both sides are visible, otherwise just the chosen one. Activity keeps the
  // state of a hidden side, so switching tabs does not reset it, though its effects are cleaned up
  // until it shows again.
  const isShown = (which: Panel) => (isWide || panel === which ? 'visible' : 'hidden');
  return (
    <Screen
      title="Jual sparepart"
      fixed
      actions={<HeldSalesButton onClick={takeUp} />}
      footer={
        !isWide && (
          <Tabs variant="fullWidth" value={panel} onChange={(_, chosen: Panel) => setPanel(chosen)}>
            <Tab value="goods" label="Pilih barang" />
            <Tab value="cart" label={`Keranjang (${cart.lines.length})`} />
          </Tabs>
        )
      }
    >
      <Stack direction="row" sx={{ height: '100%' }}>
        <Activity mode={isShown('goods')}>
          <Box sx={{ flexGrow: 1, minWidth: 0 }}>
            <ProductPanel cart={cart} onAdd={addGoods} onCode={takeCode} onOpenScanner={openScanner} />
          </Box>
        </Activity>
        <Activity mode={isShown('cart')}>
          <Box
            sx={{
              width: isWide ? cartPanelWidth : '100%',
              flexShrink: 0,
              borderLeft: isWide ? 1 : 0,
              borderColor: 'divider',
            }}
          >
            <CartPanel onPay={() => pay.run()} onHold={hold} />
          </Box>
        </Activity>
      </Stack>
    </Screen>
  );
}

/** A stray tap on "back" must not lose a cart. */
const leaveQuestion = (
  <ConfirmDialog
    title="Keranjang masih berisi"
    text="Keluar dari kasir mengosongkan keranjang ini."
    cancelLabel="Kosongkan"
    confirmLabel="Lanjut jualan"
  />
);
