import Add from '@mui/icons-material/Add';
import Close from '@mui/icons-material/Close';
import CreditCard from '@mui/icons-material/CreditCard';
import Delete from '@mui/icons-material/DeleteOutlined';
import Edit from '@mui/icons-material/EditOutlined';
import Percent from '@mui/icons-material/Percent';
import Remove from '@mui/icons-material/Remove';
import Box from '@mui/material/Box';
import ButtonBase from '@mui/material/ButtonBase';
import IconButton from '@mui/material/IconButton';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { type Choice, ChoiceSheet } from '../../screen_pieces/choice-sheet.tsx';
import { RowList, TextAndAmount, withWholeQuantities } from '../../screen_pieces/list-row.tsx';
import { addCartLine, type CartLine, changeLine } from '../cart.ts';
import { cartLineDetails } from '../cart-line-text.ts';
import type { CartQuote, PricedCartLine } from '../cashier-cart.ts';
import { type DiscountAnswer, DiscountDialog } from './discount-dialog.tsx';
import { changeCart } from './open-cart.ts';
import { ItemQuantityDialog, type ItemQuantityDialogProps } from './quantity-dialog.tsx';

interface CartLinesProps {
  quote: CartQuote;
  mayGiveDiscount: boolean;
}

/** The goods in the cart, and below them the fees. */
export function CartLines({ quote, mayGiveDiscount }: CartLinesProps) {
  const editLine = useLineEditor(mayGiveDiscount);
  return (
    <RowList>
      {quote.lines.map((priced, index) => (
        <CartLineTile
          key={`${priced.variantId} ${priced.line.uomId}`}
          id={`cart-line-${index}`}
          priced={priced}
          onEdit={() => editLine(priced.line, { ...priced, price: priced.gross - priced.promotionDiscount })}
          onCount={(qtyMilli) => changeCart((cart) => addCartLine(cart, priced.line, qtyMilli))}
        />
      ))}
      {quote.fees.map(({ key, name, note, gross }, index) => (
        <Stack
          key={key}
          direction="row"
          data-testid={`cart-fee-${index}`}
          sx={{ alignItems: 'center', gap: 1.5, pl: 1.5, borderBottom: 1, borderColor: 'divider' }}
        >
          <CreditCard color="action" />
          <TextAndAmount amount={formatRupiah(gross)}>
            <ListItemText primary={name} secondary={note} />
          </TextAndAmount>
          <IconButton
            key={quote.fees.length}
            aria-label="Hapus biaya"
            onClick={() =>
              // On a slow phone the second tap comes before the cart is priced without the first one's fee.
              changeCart((cart) =>
                cart.fees.length === quote.fees.length ? { ...cart, fees: cart.fees.toSpliced(index, 1) } : cart,
              )
            }
          >
            <Close />
          </IconButton>
        </Stack>
      ))}
    </RowList>
  );
}

interface CartLineTileProps {
  id: string;
  priced: PricedCartLine;
  onEdit: () => void;
  onCount: (qtyMilli: number) => void;
}

function CartLineTile({ id, priced, onEdit, onCount }: CartLineTileProps) {
  const { name, gross, lineDiscount, shortStockMilli } = priced;
  return (
    <Stack
      direction="row"
      data-testid={id}
      sx={{ flexWrap: 'wrap', columnGap: 1, pl: 1.5, borderBottom: 1, borderColor: 'divider' }}
    >
      <ButtonBase
        onClick={onEdit}
        sx={{ flex: '1 1 8rem', py: 1, alignItems: 'flex-start', textAlign: 'left', overflowWrap: 'anywhere' }}
      >
        <ListItemText
          primary={withWholeQuantities(name)}
          secondary={cartLineDetails(priced).map((detail, index, { length }) => (
            <Box
              key={detail}
              component="span"
              // What is short stands last.
              sx={{
                display: 'block',
                color: shortStockMilli !== null && index === length - 1 ? 'error.main' : undefined,
              }}
            >
              {detail}
            </Box>
          ))}
        />
      </ButtonBase>
      <Stack sx={{ alignItems: 'flex-end', ml: 'auto', pt: 1.75 }}>
        <Typography sx={{ fontWeight: 700, pr: 1 }}>{formatRupiah(gross - lineDiscount)}</Typography>
        <Stack direction="row">
          <IconButton aria-label="Kurangi" onClick={() => onCount(-1000)}>
            <Remove />
          </IconButton>
          <IconButton aria-label="Tambah" onClick={() => onCount(1000)}>
            <Add />
          </IconButton>
        </Stack>
      </Stack>
    </Stack>
  );
}

type LineAction = 'quantity' | 'discount' | 'withoutDiscount' | 'remove';

const changeQuantity: Choice<LineAction> = { answer: 'quantity', icon: Edit, label: 'Ubah jumlah' };
const giveDiscount: Choice<LineAction> = {
  answer: 'discount',
  icon: Percent,
  label: 'Diskon barang ini',
  id: 'line-discount',
};
/** For whoever may not give it any more: the cart can't be paid with it. */
const takeDiscountOut: Choice<LineAction> = { answer: 'withoutDiscount', icon: Percent, label: 'Hapus diskon' };
const remove: Choice<LineAction> = { answer: 'remove', icon: Delete, label: 'Hapus dari keranjang' };

interface EditedGoods extends Omit<ItemQuantityDialogProps, 'current'> {
  /** What the row costs without a discount of its own. */
  price?: number;
}

/** What a tap on a line leads to. */
export function useLineEditor(mayGiveDiscount: boolean) {
  const { showSheet, showDialog } = useNavigator();
  return async (line: CartLine, { name, unitCode, isDivisible, price }: EditedGoods) => {
    const ofDiscount = mayGiveDiscount ? [giveDiscount] : line.discount ? [takeDiscountOut] : [];
    const action = await showSheet<LineAction>(
      <ChoiceSheet title={name} choices={[changeQuantity, ...ofDiscount, remove]} />,
    );
    if (action === 'quantity') {
      const qtyMilli = await showDialog<number>(
        <ItemQuantityDialog name={name} unitCode={unitCode} isDivisible={isDivisible} current={line.qtyMilli} />,
      );
      if (qtyMilli !== undefined) changeCart((cart) => changeLine(cart, line, { qtyMilli }));
    } else if (action === 'discount') {
      const answer = await showDialog<DiscountAnswer>(
        <DiscountDialog subject={name} discount={line.discount} price={price} />,
      );
      if (answer) changeCart((cart) => changeLine(cart, line, answer));
    } else if (action === 'withoutDiscount') {
      changeCart((cart) => changeLine(cart, line, { discount: null }));
    } else if (action === 'remove') {
      changeCart((cart) => changeLine(cart, line, { qtyMilli: 0 }));
    }
  };
}
