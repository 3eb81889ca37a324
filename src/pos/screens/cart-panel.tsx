import Add from '@mui/icons-material/Add';
import Close from '@mui/icons-material/Close';
import Edit from '@mui/icons-material/EditOutlined';
import Pause from '@mui/icons-material/PauseCircleOutlined';
import Payments from '@mui/icons-material/PaymentsOutlined';
import Percent from '@mui/icons-material/Percent';
import Alert from '@mui/material/Alert';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Divider from '@mui/material/Divider';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import {
  AmountRow,
  LargeAmountRow,
  largeAmountSize,
  largeLetters,
  SectionHeader,
  useNavigator,
} from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import { type Cart, emptyCart } from '../cart.ts';
import type { CartQuote, CashierCart } from '../cashier-cart.ts';
import { discountText } from '../discount-entry.ts';
import type { FeeEntry } from '../fee-kinds.ts';
import { CartCustomerRow, CouponField, VoucherChips } from './cart-buyer.tsx';
import { CartLines, useLineEditor } from './cart-lines.tsx';
import { type DiscountAnswer, DiscountDialog } from './discount-dialog.tsx';
import { FeeDialog } from './fee-dialog.tsx';
import { changeCart, useOpenCart } from './open-cart.ts';
import { useHeldCount } from './use-held-sales.tsx';

/** On a wide screen. */
export const cartPanelWidth = 420;

interface CartPanelProps {
  onPay: () => void;
  onHold: () => void;
}

/** The sale as it stands, down to the button that takes the money. */
export function CartPanel({ onPay, onHold }: CartPanelProps) {
  const cart = useOpenCart();
  const view = useRead(call.pos.loadCashierCart, cart);
  const canHold = useHeldCount() !== null;
  const { showMessage } = useFeedback();
  if (!view) return null;
  const clear = () => {
    changeCart(() => emptyCart);
    const takeBack = () => changeCart((now) => (now === emptyCart ? cart : now));
    showMessage('Keranjang dikosongkan', { seconds: 8, action: { label: 'Urungkan', run: takeBack } });
  };
  const { quote } = view;
  // As it was when it was priced, so that everything on the screen changes at once.
  const isEmpty = quote === null && view.problem === null;
  return (
    // Beside the goods it is as narrow as a phone, and large letters need the same of it.
    <Stack sx={{ height: '100%', container: 'window / inline-size' }}>
      <Box sx={{ flexGrow: 1, minHeight: 0, overflowY: 'auto', px: 2, pt: 1, pb: 3 }}>
        <CartCustomerRow view={view} />
        <Stack sx={{ mt: 1.5, gap: 1 }}>
          {(view.takesCoupons || cart.couponText !== '') && (
            <CouponField couponText={cart.couponText} isApplied={quote?.couponApplied ?? null} />
          )}
          <VoucherChips couponText={cart.couponText} vouchers={view.customer?.vouchers ?? []} />
        </Stack>
        <SectionHeader
          title={cart.heldSale ? 'Keranjang · dari transaksi ditahan' : 'Keranjang'}
          trailing={
            !isEmpty && (
              <Stack direction="row" sx={{ flexShrink: 0 }}>
                {canHold && (
                  <Button data-testid="cart-hold" startIcon={<Pause />} onClick={onHold}>
                    Tahan
                  </Button>
                )}
                <Button onClick={clear}>Kosongkan</Button>
              </Stack>
            )
          }
        />
        {isEmpty && <Typography color="textSecondary">Belum ada barang</Typography>}
        <RefusedLines view={view} />
        {quote && <CartLines quote={quote} mayGiveDiscount={view.mayGiveDiscount} />}
        {!isEmpty && <CartExtras cart={cart} mayGiveDiscount={view.mayGiveDiscount} />}
        {quote && <CartTotals quote={quote} points={view.customer?.earnedPoints ?? 0} />}
      </Box>
      {quote && (
        <Box sx={{ p: 1.5, borderTop: 1, borderColor: 'divider', bgcolor: 'background.paper' }}>
          <PayButton total={formatRupiah(quote.grandTotal)} onClick={onPay} />
        </Box>
      )}
    </Stack>
  );
}

/** Says what the customer has to pay: with some goods in the cart, its total is out of sight. */
const PayButton = ({ total, onClick }: { total: string; onClick: () => void }) => (
  <Button
    fullWidth
    variant="contained"
    data-testid="sale-pay"
    onClick={onClick}
    sx={{
      minHeight: 52,
      px: 1,
      py: 0.25,
      columnGap: 1,
      lineHeight: 1.1,
      [largeLetters]: { flexWrap: 'wrap', '& svg': { display: 'none' } },
    }}
  >
    {/* Beside millions, the icon stands above the word. */}
    <Stack direction="row" sx={{ flexWrap: 'wrap', justifyContent: 'center', columnGap: 0.5 }}>
      <Payments sx={{ fontSize: 20 }} />
      Bayar
    </Stack>{' '}
    <Box
      component="span"
      sx={{
        flexShrink: 0,
        fontSize: total.length > 'Rp9.999.999'.length ? 'min(2.25rem, 8cqw)' : largeAmountSize,
        fontWeight: 700,
      }}
    >
      {total}
    </Box>
  </Button>
);

/** Says why the cart has no price, and leads to the lines that must be changed. */
function RefusedLines({ view }: { view: CashierCart }) {
  const editLine = useLineEditor(false);
  if (view.problem === null) return null;
  return (
    <Alert severity="error">
      {view.problem}
      {view.refused.map(({ line, name }) => (
        <ListItemButton
          key={`${line.variantId} ${line.uomId}`}
          onClick={() => editLine(line, { name, unitCode: null })}
        >
          <ListItemText primary={name} />
          <Edit />
        </ListItemButton>
      ))}
    </Alert>
  );
}

function CartExtras({ cart, mayGiveDiscount }: { cart: Cart; mayGiveDiscount: boolean }) {
  const { showDialog } = useNavigator();
  const addFee = async () => {
    const fee = await showDialog<FeeEntry>(<FeeDialog />);
    if (fee) changeCart((now) => ({ ...now, fees: [...now.fees, fee] }));
  };
  const giveDiscount = async () => {
    const answer = await showDialog<DiscountAnswer>(<DiscountDialog subject="nota" discount={cart.discount} />);
    if (answer) changeCart((now) => ({ ...now, ...answer }));
  };
  const removeDiscount = () => changeCart((now) => ({ ...now, discount: null }));
  return (
    <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', columnGap: 2, py: 1 }}>
      <Button data-testid="cart-add-fee" startIcon={<Add />} onClick={addFee} sx={{ px: 0.5 }}>
        Biaya tambahan
      </Button>
      {mayGiveDiscount && (
        <Button data-testid="cart-discount" startIcon={<Percent />} onClick={giveDiscount} sx={{ px: 0.5 }}>
          {cart.discount ? `Diskon nota ${discountText(cart.discount)}` : 'Diskon nota'}
        </Button>
      )}
      {/* With a discount that its cashier may not give any more, the cart can't be paid. */}
      {!mayGiveDiscount && cart.discount && (
        <Button data-testid="cart-discount-remove" startIcon={<Close />} onClick={removeDiscount} sx={{ px: 0.5 }}>
          Hapus diskon nota {discountText(cart.discount)}
        </Button>
      )}
    </Stack>
  );
}

function CartTotals({ quote, points }: { quote: CartQuote; points: number }) {
  const { promotions, hookDiscounts, discountTotal, taxTotal, roundingAdjustment } = quote;
  return (
    <>
      <Divider sx={{ mb: 1 }} />
      <AmountRow label="Subtotal" value={formatRupiah(quote.subtotal)} />
      {discountTotal > 0 && <AmountRow label="Diskon & promo" value={formatRupiah(-discountTotal)} />}
      {/* What the discounts consist of: set apart, so that nobody subtracts them twice. */}
      <Box sx={{ pl: 2, color: 'text.secondary' }}>
        {[...promotions, ...hookDiscounts]
          .filter(({ amount }) => amount > 0)
          .map(({ label, amount }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two promotions may have the same name
            <AmountRow key={index} label={label} value={formatRupiah(-amount)} />
          ))}
      </Box>
      {taxTotal > 0 && <AmountRow label="Pajak" value={formatRupiah(taxTotal)} />}
      {roundingAdjustment !== 0 && <AmountRow label="Pembulatan" value={formatRupiah(roundingAdjustment)} />}
      <LargeAmountRow label="Total" value={formatRupiah(quote.grandTotal)} />
      {points > 0 && <AmountRow label="Poin yang didapat" value={`+${points}`} />}
    </>
  );
}
