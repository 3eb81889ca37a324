import Goods from '@mui/icons-material/Inventory2Outlined';
import Warning from '@mui/icons-material/Warning';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import { type InventoryVariantRow, variantDisplayName } from '../variant-rows.ts';

interface GoodsRowProps {
  row: InventoryVariantRow;
  selected?: boolean;
  onClick: () => void;
}

/** Goods with their price, and their stock in red when it runs out. */
export function GoodsRow({ row, selected = false, onClick }: GoodsRowProps) {
  const isLow = row.is_low === 1;
  return (
    <ListItemButton divider selected={selected} onClick={onClick} sx={{ gap: 1 }}>
      <ListItemIcon sx={{ minWidth: 40 }}>{isLow ? <Warning color="error" /> : <Goods />}</ListItemIcon>
      <ListItemText
        primary={variantDisplayName(row)}
        secondary={[formatRupiah(row.sell_price), row.sku].filter(Boolean).join(' · ')}
      />
      <Typography
        noWrap
        color={isLow || row.on_hand_milli < 0 ? 'error' : undefined}
        sx={{ fontWeight: 700, flexShrink: 0 }}
      >
        {formatQtyMilli(row.on_hand_milli)} {row.unit_code}
      </Typography>
    </ListItemButton>
  );
}
