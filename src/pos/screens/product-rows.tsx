/*
 * Draws the catalog rows as a list or as a grid of tiles, each with its price and a badge for what
 * the cart already holds. The list gives one row to the long list at a time, while the grid first
 * cuts the rows into lines of equal length and gives it those. How many tiles fit on a line
 * follows from the window, the cart panel and the size of the letters. A tap hands the row to
 * `onAdd`, and the changed cart comes back through the props into the badge.
 */
import Goods from '@mui/icons-material/Inventory2Outlined';
import Package from '@mui/icons-material/RedeemOutlined';
import Badge from '@mui/material/Badge';
import Box from '@mui/material/Box';
import ButtonBase from '@mui/material/ButtonBase';
import Typography from '@mui/material/Typography';
import { clampLines, largeLetters, useWideLayout, useWindowSize } from 'kovani_mobile_ui';
import { type CatalogVariantRow, variantLabelOfRow } from '../../catalog/variant-rows.ts';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import { sumOf } from '../../core/sum-of.ts';
import { ListRow, withWholeQuantities } from '../../screen_pieces/list-row.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import type { LongSearch } from '../../screen_pieces/use-long-search.ts';
import type { Cart } from '../cart.ts';
import { productSubtitle } from '../catalog-text.ts';
import { cartPanelWidth } from './cart-panel.tsx';

interface ProductRowsProps {
  rows: readonly CatalogVariantRow[];
  cart: Cart;
  onAdd: (row: CatalogVariantRow) => unknown;
  search: LongSearch;
}

/**
 * The badge sits on the icon. It is hidden when its content is null, which is what goods outside
 * the cart get.
 */
export function ProductList({ rows, cart, onAdd, search }: ProductRowsProps) {
  return (
    <LongList rows={rows} idOf={idOf} search={search}>
      {(row) => (
        <ListRow
          icon={
            <Badge color="secondary" badgeContent={quantityInCart(cart, row)}>
              {row.itemType === 'COMPOSITE' ? <Package /> : <Goods />}
            </Badge>
          }
          title={variantLabelOfRow(row)}
          details={productSubtitle(row)}
          amount={formatRupiah(row.sellPrice)}
          onClick={() => onAdd(row)}
        />
      )}
    </LongList>
  );
}

/** In rem, like its height: a tile grows with its letters. */
const widestTile = 11.25;
/**
 * In pixels, unlike the tile width. It counts in the sum for the columns and is the real gap of
 * the grid, so both must change together.
 */
const gap = 8;

/**
 * Pixels in one rem, read anew at each call because the size of the letters can differ between
 * devices.
 */
const rootFontSize = () => Number.parseFloat(getComputedStyle(document.documentElement).fontSize);

/** How narrow a tile may be in the letters of this phone: with its padding and frame, it has room for such a price. */
function narrowestTile(): number {
  // A canvas outside the page measures text without drawing a tile first. The 22 added below
  // covers a padding of 10 and a frame of 1 on both sides, at the usual MUI spacing of 8; it must
  // follow when the tile's `p` or `border` changes.
  const pen = document.createElement('canvas').getContext('2d') as CanvasRenderingContext2D;
  pen.font = `${rootFontSize()}px ${getComputedStyle(document.body).fontFamily}`;
  return pen.measureText('Rp1.250.000').width + 22;
}

export function ProductGrid({ rows, cart, onAdd, search }: ProductRowsProps) {
  const { width } = useWindowSize();
  // In the wide layout the cart panel takes its part of the window, and only the remainder is for
  // tiles.
  const panelWidth = useWideLayout() ? width - cartPanelWidth : width;
  // Rounded up, so that tiles become narrower rather than wider than wished. With 360 pixels and a
  // rem of 16: 344 / 188 = 1.83, so 2 columns.
  const wanted = Math.ceil((panelWidth - 2 * gap) / (widestTile * rootFontSize() + gap));
  // Rounded down, so that a price still fits. If the narrowest tile were 172 pixels, 352 / 180 =
  // 1.96 would allow 1 column, and that wins over the wished 2. There is always at least one
  // column, however large the letters are.
  const columns = Math.max(1, Math.min(wanted, Math.floor((panelWidth - gap) / (narrowestTile() + gap))));
  // Seven goods in three columns give lines of 3, 3 and 1. No line is empty, so the first row of a
  // line can serve as its id.
  const lines = Array.from({ length: Math.ceil(rows.length / columns) }, (_, index) =>
    rows.slice(index * columns, (index + 1) * columns),
  );
  // The long list counts lines here, so `found` tells it the number of goods.
  return (
    <LongList
      cards
      rows={lines}
      idOf={(line) => idOf(line[0] as CatalogVariantRow)}
      search={search}
      found={rows.length}
    >
      {(line) => (
        <Box
          sx={{
            display: 'grid',
            gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
            gap: `${gap}px`,
            p: 0.5,
            px: 1,
          }}
        >
          {line.map((row) => (
            <ProductTile key={idOf(row)} row={row} inCart={quantityInCart(cart, row)} onClick={() => onAdd(row)} />
          ))}
        </Box>
      )}
    </LongList>
  );
}

/**
 * The name may take three lines, or two where a variant name follows it. The badge is placed
 * against the button, which MUI positions relatively.
 */
function ProductTile({ row, inCart, onClick }: { row: CatalogVariantRow; inCart: string | null; onClick: () => void }) {
  return (
    <ButtonBase
      onClick={onClick}
      sx={{
        minHeight: '8.25rem',
        // Blank lines would push the next goods out of sight.
        [largeLetters]: { minHeight: 0 },
        p: 1.25,
        display: 'flex',
        flexDirection: 'column',
        alignItems: 'flex-start',
        textAlign: 'left',
        border: 1,
        borderColor: 'divider',
        borderRadius: 1,
        bgcolor: 'background.paper',
      }}
    >
      <Box sx={{ fontWeight: 700, lineHeight: 1.25, mb: 'auto', pr: 2, overflowWrap: 'anywhere' }}>
        <Box sx={clampLines(row.variantName === '' ? 3 : 2)}>{withWholeQuantities(row.name)}</Box>
        {/* Two sizes of one oil differ in nothing else. */}
        {row.variantName}
      </Box>
      <Typography>{formatRupiah(row.sellPrice)}</Typography>
      <Typography variant="body2" color="textSecondary">
        Stok {formatQtyMilli(row.onHandMilli ?? 0)}
      </Typography>
      <Badge color="secondary" badgeContent={inCart} sx={{ position: 'absolute', top: 14, right: 14 }} />
    </ButtonBase>
  );
}

const idOf = ({ variantId }: CatalogVariantRow): string => variantId;

/** Shows that a tap has counted, there where the thumb is. */
function quantityInCart({ lines }: Cart, row: CatalogVariantRow): string | null {
  // The same goods can stand on more than one line of the cart: 1000 and 500 thousandths count as
  // 1500. A sum of zero becomes null, because a formatted "0" would still show as a badge.
  const qtyMilli = sumOf(lines.filter(({ variantId }) => variantId === row.variantId).map((line) => line.qtyMilli));
  return qtyMilli > 0 ? formatQtyMilli(qtyMilli) : null;
}
