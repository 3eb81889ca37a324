/*
 * Two controls used when an order is paid: one decides where overpaid money goes, the other what
 * is taken off the bill. Neither remembers a choice. Amounts and current choices come in as props
 * and changes leave through onChange, so the parent has to store an answer and pass it back before
 * it shows. The discount itself is typed in OrderDiscountDialog, which the second control opens
 * with the discount in force.
 */
import ChevronRight from '@mui/icons-material/ChevronRight';
import Percent from '@mui/icons-material/Percent';
import FormControlLabel from '@mui/material/FormControlLabel';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Radio from '@mui/material/Radio';
import RadioGroup from '@mui/material/RadioGroup';
import Typography from '@mui/material/Typography';
import { AmountRow, useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { discountText } from '../discount-entry.ts';
import { type ExcessMethod, excessLabels, freeServiceLabel, type OrderDiscount } from '../order-payment-summary.ts';
import { OrderDiscountDialog } from './discount-dialog.tsx';

interface OverpaymentChoiceProps {
  excess: number;
  /** Who gave no name has no balance in which it could stay. */
  isNamed: boolean;
  /**
   * For a payer without a name this has to be something other than STORE_CREDIT: that option is
   * filtered out then, and no radio button would be selected.
   */
  chosen: ExcessMethod;
  /**
   * The values of the radio buttons are the keys of excessLabels, which is what the cast from
   * plain text relies on.
   */
  onChange: (method: ExcessMethod) => void;
}

/** What becomes of the money that was paid too much. */
export const OverpaymentChoice = ({ excess, isNamed, chosen, onChange }: OverpaymentChoiceProps) => (
  <>
    <AmountRow label="Lebih bayar" value={formatRupiah(excess)} strong />
    <RadioGroup value={chosen} onChange={(_, method) => onChange(method as ExcessMethod)}>
      {Object.entries(excessLabels)
        .filter(([method]) => isNamed || method !== 'STORE_CREDIT')
        .map(([method, label]) => (
          <FormControlLabel key={method} value={method} label={label} control={<Radio />} sx={{ minHeight: 48 }} />
        ))}
    </RadioGroup>
  </>
);

interface PaymentAdjustmentPanelProps {
  orderKind: string;
  /** Given here; null until then. */
  chosen: OrderDiscount | null;
  /** The order's own, which counts while none is given here. */
  stored: OrderDiscount | null;
  /**
   * What the discount comes to in rupiah, worked out by the caller: 10 percent of 200.000 arrives
   * as 20.000. Below 1 the row shows an arrow in place of an amount.
   */
  discountAmount: number;
  /**
   * Passed as a positive number and shown with a minus; at 0 its row is left out.
   */
  freeServiceAmount: number;
  onChange: (discount: OrderDiscount) => void;
}

/** What comes off the bill of an order. */
export function PaymentAdjustmentPanel(props: PaymentAdjustmentPanelProps) {
  const { orderKind, chosen, stored, discountAmount, freeServiceAmount, onChange } = props;
  const { showDialog } = useNavigator();
  // The fallback looks at the whole object and not at the discount in it. A chosen object with a
  // null discount is a decision to give none, so it hides the stored discount instead of bringing
  // it back.
  const current = chosen ?? stored ?? { discount: null, reason: null };
  const giveDiscount = async () => {
    const answer = await showDialog<OrderDiscount>(<OrderDiscountDialog {...current} />);
    // Removing a discount also gives an object, with null in both fields, and is passed on. Only a
    // dialog that closes without an answer changes nothing.
    if (answer) onChange(answer);
  };
  return (
    <>
      {freeServiceAmount > 0 && (
        <AmountRow label={freeServiceLabel(orderKind)} value={`-${formatRupiah(freeServiceAmount)}`} />
      )}
      <ListItemButton disableGutters data-testid="order-discount" onClick={giveDiscount} sx={{ gap: 1 }}>
        <ListItemIcon sx={{ minWidth: 32 }}>
          <Percent />
        </ListItemIcon>
        <ListItemText
          primary={current.discount ? `Diskon ${discountText(current.discount)}` : 'Beri diskon'}
          secondary={current.reason}
        />
        {discountAmount >= 1 ? (
          <Typography sx={{ fontWeight: 600 }}>-{formatRupiah(discountAmount)}</Typography>
        ) : (
          <ChevronRight />
        )}
      </ListItemButton>
    </>
  );
}
