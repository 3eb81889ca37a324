import Package from '@mui/icons-material/RedeemOutlined';
import Box from '@mui/material/Box';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { memo } from 'react';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import { LongList } from '../../core/screens/long-list.tsx';
import type { InventoryList } from '../inventory-list.ts';
import type { CatalogVariantRow, InventoryVariantRow } from '../variant-rows.ts';
import { GoodsRow } from './goods-row.tsx';
import { PackageScreen } from './package-screen.tsx';
import { StockCardScreen } from './stock-card-screen.tsx';

interface InventoryRowsProps {
  inventory: InventoryList;
  /** The goods whose stock card stands beside the list. */
  selectedId: string | null;
  /** Shows a stock card there; where there is no room for it, it opens as a screen. */
  onSelect: ((variantId: string) => void) | null;
  /** The last of so many rows came in sight. */
  onEnd: (shown: number) => void;
}

/** Goods first, the packages made of them below. */
export function InventoryRows({ inventory, selectedId, onSelect, onEnd }: InventoryRowsProps) {
  const { goods, packages, wanted } = inventory;
  const rows = [...goods, ...packages];
  if (rows.length === 0) {
    return (
      <Typography color="textSecondary" sx={{ m: 'auto', p: 3, textAlign: 'center' }}>
        {wanted.search.trim() !== '' || wanted.lowStockOnly
          ? 'Tidak ada barang yang cocok'
          : 'Belum ada barang. Tambahkan mis. "Deterjen cair 1 L" untuk dijual ke pelanggan.'}
      </Typography>
    );
  }
  return (
    <LongList
      key={`${wanted.lowStockOnly} ${wanted.search}`}
      rows={rows}
      idOf={({ variant_id }) => variant_id}
      onEnd={() => onEnd(rows.length)}
    >
      {(row) => (
        <InventoryRow
          row={row}
          isFirstPackage={row === packages[0]}
          isLast={row === rows.at(-1)}
          selected={row.variant_id === selectedId}
          onSelect={onSelect}
        />
      )}
    </LongList>
  );
}

interface InventoryRowProps extends Pick<InventoryRowsProps, 'onSelect'> {
  row: InventoryVariantRow | CatalogVariantRow;
  isFirstPackage: boolean;
  isLast: boolean;
  selected: boolean;
}

/** Scrolling and typing draw the list again and again; the rows that stay in sight needn't be. */
const InventoryRow = memo(({ row, isFirstPackage, isLast, selected, onSelect }: InventoryRowProps) => {
  const { push } = useNavigator();
  return (
    <>
      {isFirstPackage && (
        <Box sx={{ px: 2 }}>
          <SectionHeader title="Paket barang" />
        </Box>
      )}
      {'item_name' in row ? (
        <GoodsRow
          row={row}
          selected={selected}
          onClick={() => (onSelect ? onSelect(row.variant_id) : push(<StockCardScreen variantId={row.variant_id} />))}
        />
      ) : (
        <PackageRow row={row} onClick={() => push(<PackageScreen itemId={row.item_id} />)} />
      )}
      {/* Room for the floating button. */}
      {isLast && <Box sx={{ height: 80 }} />}
    </>
  );
});

function PackageRow({ row, onClick }: { row: CatalogVariantRow; onClick: () => void }) {
  return (
    <ListItemButton divider onClick={onClick} sx={{ gap: 1 }}>
      <ListItemIcon sx={{ minWidth: 40 }}>
        <Package />
      </ListItemIcon>
      <ListItemText
        primary={row.name}
        secondary={[formatRupiah(row.sell_price), row.archived === 1 && 'disembunyikan'].filter(Boolean).join(' · ')}
      />
      <Typography noWrap sx={{ fontWeight: 700, flexShrink: 0 }}>
        bisa {formatQtyMilli(row.on_hand_milli ?? 0)}
      </Typography>
    </ListItemButton>
  );
}
