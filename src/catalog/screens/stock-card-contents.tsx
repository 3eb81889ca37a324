import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import ListItem from '@mui/material/ListItem';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { AmountRow, MaxWidthContainer, SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { formatQtyMilli, formatQtyWithUnit, formatRupiah } from '../../core/formats.ts';
import { TextAndAmount } from '../../core/screens/list-row.tsx';
import { LongList } from '../../core/screens/long-list.tsx';
import { movementLabel } from '../../inventory/movement-types.ts';
import type { StockAdjustmentForm } from '../stock-adjustment-form.ts';
import type { StockCard, StockCardMovement } from '../stock-card.ts';
import type { InventoryVariantRow } from '../variant-rows.ts';
import { StockAdjustmentDialog } from './stock-adjustment-dialog.tsx';

/** The figures of the card, and below them its movements, which may be hundreds. */
export function StockCardContents({ card }: { card: StockCard }) {
  const { variant, movements, totalInMilli, totalOutMilli, mayAdjustStock } = card;
  return (
    <MaxWidthContainer maxWidth={840}>
      <Figures card={card} />
      {mayAdjustStock && <AdjustmentButtons variant={variant} />}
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
  const { on_hand_milli, min_stock_milli, unit_code, sell_price, avg_cost, sku, barcode, category_name } = variant;
  const withUnit = (qtyMilli: number) => formatQtyWithUnit(qtyMilli, unit_code);
  return (
    <Card sx={{ px: 2, py: 1 }}>
      <AmountRow
        label="Stok sekarang"
        value={withUnit(on_hand_milli)}
        strong
        color={on_hand_milli < 0 || variant.is_low === 1 ? 'error.main' : undefined}
      />
      {min_stock_milli > 0 && <AmountRow label="Stok minimum" value={withUnit(min_stock_milli)} />}
      <AmountRow label="Harga jual" value={formatRupiah(sell_price)} />
      {avg_cost !== null && <AmountRow label="Harga modal (rata-rata)" value={formatRupiah(avg_cost)} />}
      {stockValue !== null && <AmountRow label="Nilai stok" value={formatRupiah(stockValue)} />}
      {sku && <AmountRow label="SKU" value={sku} />}
      {barcode && <AmountRow label="Barcode" value={barcode} />}
      {category_name && <AmountRow label="Kategori" value={category_name} />}
    </Card>
  );
}

function AdjustmentButtons({ variant }: { variant: InventoryVariantRow }) {
  const { showDialog } = useNavigator();
  const open = (kind: StockAdjustmentForm['kind']) => () =>
    showDialog(<StockAdjustmentDialog variant={variant} kind={kind} />);
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 1, mt: 2 }}>
      <Button variant="contained" onClick={open('in')} sx={{ gridColumn: 'span 2' }}>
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
  const { type, ref_number, reason, at, user_name, qty_milli, balance_after_milli } = movement;
  return (
    <ListItem component="div" disableGutters divider>
      <TextAndAmount
        amount={
          <>
            <Box sx={{ color: qty_milli < 0 ? 'error.main' : 'success.main' }}>
              {qty_milli > 0 && '+'}
              {formatQtyMilli(qty_milli)}
            </Box>
            <Typography variant="body2" color="textSecondary">
              sisa {formatQtyMilli(balance_after_milli)}
            </Typography>
          </>
        }
      >
        <ListItemText
          primary={[...new Set([movementLabel(type), ref_number, reason])].filter(Boolean).join(' · ')}
          secondary={[formatDayMonthTime(at), user_name].filter(Boolean).join(' · ')}
        />
      </TextAndAmount>
    </ListItem>
  );
}
