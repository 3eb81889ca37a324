import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import ListItem from '@mui/material/ListItem';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { AmountRow, MaxWidthContainer, SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { formatQtyMilli, formatQtyWithUnit, formatRupiah } from '../../core/formats.ts';
import { PublicPriceSwitch } from '../../directory/screens/public-price-switch.tsx';
import { movementLabel } from '../../inventory/movement-types.ts';
import { TextAndAmount, withWholeNumbers } from '../../screen_pieces/list-row.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import type { StockAdjustmentForm } from '../stock-adjustment-form.ts';
import type { StockCard, StockCardMovement } from '../stock-card.ts';
import { StockAdjustmentDialog } from './stock-adjustment-dialog.tsx';

/** The figures of the card, and below them its movements, which may be hundreds. */
export function StockCardContents({ card }: { card: StockCard }) {
  const { variant, movements, totalInMilli, totalOutMilli, mayAdjustStock } = card;
  return (
    <MaxWidthContainer maxWidth={840}>
      <Figures card={card} />
      {mayAdjustStock && <AdjustmentButtons card={card} />}
      {!variant.isArchived && <PublicPriceSwitch itemId={variant.itemId} />}
      <SectionHeader
        title="Kartu stok"
        trailing={
          <Typography color="textSecondary">
            masuk {formatQtyMilli(totalInMilli)} · keluar {formatQtyMilli(totalOutMilli)}
          </Typography>
        }
      />
      <LongList rows={movements} idOf={({ id }) => id} empty="Belum ada gerak stok">
        {(movement) => <MovementRow movement={movement} />}
      </LongList>
    </MaxWidthContainer>
  );
}

function Figures({ card: { variant, stockValue } }: { card: StockCard }) {
  const { onHandMilli, minStockMilli, unitCode, sellPrice, avgCost, sku, barcode, categoryName } = variant;
  const withUnit = (qtyMilli: number) => formatQtyWithUnit(qtyMilli, unitCode);
  return (
    <Card sx={{ px: 2, py: 1 }}>
      <AmountRow
        label="Stok sekarang"
        value={withUnit(onHandMilli)}
        strong
        color={onHandMilli < 0 || variant.isLow ? 'warning.main' : undefined}
      />
      {minStockMilli > 0 && <AmountRow label="Stok minimum" value={withUnit(minStockMilli)} />}
      <AmountRow label="Harga jual" value={formatRupiah(sellPrice)} />
      {avgCost !== null && <AmountRow label="Harga modal (rata-rata)" value={formatRupiah(avgCost)} />}
      {stockValue !== null && <AmountRow label="Nilai stok" value={formatRupiah(stockValue)} />}
      {sku && <AmountRow label="SKU" value={sku} />}
      {barcode && <AmountRow label="Barcode" value={barcode} />}
      {categoryName && <AmountRow label="Kategori" value={categoryName} />}
    </Card>
  );
}

function AdjustmentButtons({ card }: { card: StockCard }) {
  const { showDialog } = useNavigator();
  const open = (kind: StockAdjustmentForm['kind']) => () =>
    showDialog(<StockAdjustmentDialog card={card} kind={kind} />);
  return (
    <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1, mt: 2, '& > *': { flex: '1 1 8.5rem' } }}>
      <Button variant="contained" onClick={open('in')} sx={{ '&&': { flexBasis: '100%' } }}>
        Stok masuk
      </Button>
      <Button variant="outlined" onClick={open('adjust')}>
        Koreksi stok
      </Button>
      <Button variant="outlined" onClick={open('damage')}>
        Rusak / hilang
      </Button>
    </Box>
  );
}

function MovementRow({ movement }: { movement: StockCardMovement }) {
  const { type, refNumber, at, userName, qtyMilli, balanceAfterMilli } = movement;
  // A count that nobody explained says its number once more.
  const reason = refNumber && movement.reason?.includes(refNumber) ? null : movement.reason;
  return (
    <ListItem component="div" divider>
      <TextAndAmount
        amount={
          <>
            <Box sx={{ color: qtyMilli < 0 ? 'error.main' : 'success.main' }}>
              {qtyMilli > 0 && '+'}
              {formatQtyMilli(qtyMilli)}
            </Box>
            <Typography variant="body2" color="textSecondary">
              sisa {formatQtyMilli(balanceAfterMilli)}
            </Typography>
          </>
        }
      >
        <ListItemText
          primary={withWholeNumbers([...new Set([movementLabel(type), refNumber, reason])].filter(Boolean).join(' · '))}
          secondary={[formatDayMonthTime(at), userName].filter(Boolean).join(' · ')}
        />
      </TextAndAmount>
    </ListItem>
  );
}
