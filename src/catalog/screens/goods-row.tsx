import Goods from '@mui/icons-material/Inventory2Outlined';
import Warning from '@mui/icons-material/Warning';
import Box from '@mui/material/Box';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import { ListRow } from '../../core/screens/list-row.tsx';
import { type InventoryVariantRow, variantDisplayName } from '../variant-rows.ts';

interface GoodsRowProps {
  row: InventoryVariantRow;
  selected?: boolean;
  onClick: () => void;
}

/** Goods with their price, and their stock in red when it runs out. */
export function GoodsRow({ row, selected, onClick }: GoodsRowProps) {
  const isLow = row.is_low === 1;
  return (
    <ListRow
      icon={isLow ? <Warning color="error" /> : <Goods />}
      title={variantDisplayName(row)}
      details={[formatRupiah(row.sell_price), row.sku].filter(Boolean).join(' · ')}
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
