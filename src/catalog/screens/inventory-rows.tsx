import Goods from '@mui/icons-material/Inventory2Outlined';
import Package from '@mui/icons-material/RedeemOutlined';
import Warning from '@mui/icons-material/Warning';
import Box from '@mui/material/Box';
import { CenteredNotice, SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { memo } from 'react';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import { ListRow } from '../../core/screens/list-row.tsx';
import { LongList } from '../../core/screens/long-list.tsx';
import type { InventoryList } from '../inventory-list.ts';
import { type CatalogVariantRow, type InventoryVariantRow, variantDisplayName } from '../variant-rows.ts';
import { PackageScreen } from './package-screen.tsx';
import { ProductEditor } from './product-editor.tsx';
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
      <CenteredNotice>
        {wanted.search.trim() !== '' || wanted.lowStockOnly
          ? 'Tidak ada barang yang cocok'
          : 'Belum ada barang. Tambahkan mis. "Deterjen cair 1 L" untuk dijual ke pelanggan.'}
      </CenteredNotice>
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
  const open = () => {
    // Hidden goods have no stock card. Their editor has the switch that brings them back.
    if (row.archived === 1) push(<ProductEditor itemId={row.item_id} isPackage={false} />);
    else if (onSelect) onSelect(row.variant_id);
    else push(<StockCardScreen variantId={row.variant_id} />);
  };
  return (
    <>
      {isFirstPackage && (
        <Box sx={{ px: 2 }}>
          <SectionHeader title="Paket barang" />
        </Box>
      )}
      {'item_name' in row ? (
        <GoodsRow row={row} selected={selected} onClick={open} />
      ) : (
        <PackageRow row={row} onClick={() => push(<PackageScreen itemId={row.item_id} />)} />
      )}
      {/* Room for the floating button. */}
      {isLast && <Box sx={{ height: 80 }} />}
    </>
  );
});

const detailsOf = ({ sell_price, archived }: InventoryVariantRow | CatalogVariantRow, sku: string | null = null) =>
  [formatRupiah(sell_price), sku, archived === 1 && 'disembunyikan'].filter(Boolean).join(' · ');

interface GoodsRowProps {
  row: InventoryVariantRow;
  selected: boolean;
  onClick: () => void;
}

/** Goods with their price, and their stock in red when it runs out. */
function GoodsRow({ row, selected, onClick }: GoodsRowProps) {
  const isLow = row.is_low === 1;
  return (
    <ListRow
      icon={isLow ? <Warning color="error" /> : <Goods />}
      title={variantDisplayName(row)}
      details={detailsOf(row, row.sku)}
      amount={
        <Box component="span" sx={{ color: isLow || row.on_hand_milli < 0 ? 'error.main' : undefined }}>
          {formatQtyMilli(row.on_hand_milli)} {row.unit_code}
        </Box>
      }
      selected={selected}
      onClick={onClick}
    />
  );
}

const PackageRow = ({ row, onClick }: { row: CatalogVariantRow; onClick: () => void }) => (
  <ListRow
    icon={<Package />}
    title={row.name}
    details={detailsOf(row)}
    amount={`bisa ${formatQtyMilli(row.on_hand_milli ?? 0)}`}
    onClick={onClick}
  />
);
