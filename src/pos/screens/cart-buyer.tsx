import Close from '@mui/icons-material/Close';
import Voucher from '@mui/icons-material/ConfirmationNumberOutlined';
import Person from '@mui/icons-material/PersonOutlined';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useNavigator } from 'kovani_mobile_ui';
import { splitTokens } from '../../catalog/pricing/coupon-codes.ts';
import type { UsableVoucher } from '../../customers/loyalty/loyalty-vouchers.ts';
import { useCustomerPicker } from '../../customers/screens/customer-picker.tsx';
import { RedeemDialog } from '../../customers/screens/redeem-dialog.tsx';
import { writeCapitals } from '../../screen_pieces/fields.tsx';
import { ChipRow, ChoiceChip } from '../../screen_pieces/filters.tsx';
import type { CashierCart } from '../cashier-cart.ts';
import { changeCart } from './open-cart.ts';

export function CartCustomerRow({ view: { customer, mayPickCustomer } }: { view: CashierCart }) {
  const pickCustomer = useCustomerPicker();
  const { showDialog } = useNavigator();
  const choose = async () => {
    const chosen = await pickCustomer();
    if (chosen) changeCart((cart) => ({ ...cart, customerId: chosen.id }));
  };
  return (
    <Stack direction="row" sx={{ flexWrap: 'wrap', alignItems: 'center', gap: 1.5, minHeight: 56 }}>
      <Person color="action" />
      <Stack sx={{ flex: '1 1 6rem', overflowWrap: 'anywhere' }}>
        <Typography>{customer?.name ?? 'Tanpa pelanggan'}</Typography>
        <Typography variant="body2" color="textSecondary">
          {customer ? customer.membership : 'Pilih pelanggan / member agar dapat poin & harga member'}
        </Typography>
      </Stack>
      {customer && customer.spendablePoints > 0 && (
        <Button data-testid="cart-redeem" onClick={() => showDialog(<RedeemDialog customerId={customer.id} />)}>
          Tukar poin
        </Button>
      )}
      {customer && (
        <IconButton aria-label="Hapus pelanggan" onClick={() => changeCart((cart) => ({ ...cart, customerId: null }))}>
          <Close />
        </IconButton>
      )}
      {!customer && mayPickCustomer && (
        <Button variant="outlined" onClick={choose}>
          Pilih
        </Button>
      )}
    </Stack>
  );
}

interface CouponFieldProps {
  couponText: string;
  /** Null while there is no code to judge. */
  isApplied: boolean | null;
}

export function CouponField({ couponText, isApplied }: CouponFieldProps) {
  return (
    <TextField
      size="small"
      label="Kode kupon / voucher (opsional)"
      value={couponText}
      onChange={({ target }) => {
        writeCapitals(target);
        changeCart((cart) => ({ ...cart, couponText: target.value }));
      }}
      error={isApplied === false}
      helperText={isApplied === false ? 'Kode tidak berlaku untuk keranjang ini' : isApplied && 'Kode dipakai'}
      slotProps={{
        htmlInput: { autoCapitalize: 'characters', autoComplete: 'off', autoCorrect: 'off', spellCheck: false },
        formHelperText: isApplied ? { sx: { color: 'success.main' } } : undefined,
      }}
    />
  );
}

interface VoucherChipsProps {
  vouchers: readonly UsableVoucher[];
  couponText: string;
}

/** Nobody has to type the code of a voucher that the customer is known to have. */
export function VoucherChips({ vouchers, couponText }: VoucherChipsProps) {
  const entered = splitTokens(couponText);
  if (vouchers.length === 0) return null;
  return (
    <ChipRow>
      {vouchers.map(({ code, description }) => {
        const isEntered = entered.includes(code.toUpperCase());
        return (
          <ChoiceChip
            key={code}
            icon={<Voucher />}
            label={`${code} · ${description}`}
            selected={isEntered}
            onClick={() => {
              if (!isEntered) changeCart((cart) => ({ ...cart, couponText: `${cart.couponText} ${code}`.trim() }));
            }}
          />
        );
      })}
    </ChipRow>
  );
}
