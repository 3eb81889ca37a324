/*
 * Lists the units in which some goods can be sold, each with its price, and closes with the one
 * that is tapped.
 */
import Inventory from '@mui/icons-material/Inventory2Outlined';
import List from '@mui/material/List';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import type { SellingUnitChoice } from '../../catalog/pricing/selling-units.ts';
import { formatRupiah } from '../../core/formats.ts';

/**
 * The unit is wrapped in an object, so that goods sold without a special unit still give an answer
 * that differs from a sheet closed without one.
 */
export type ChosenUnit = Pick<SellingUnitChoice, 'unit'>;

interface SellingUnitSheetProps {
  name: string;
  choices: readonly SellingUnitChoice[];
}

/**
 * A choice without a unit gets the key "base", so `choices` may hold only one such entry.
 */
export function SellingUnitSheet({ name, choices }: SellingUnitSheetProps) {
  const close = useClose<ChosenUnit>();
  return (
    <List
      subheader={
        <Typography component="h2" variant="h6" sx={{ px: 2, py: 1 }}>
          Jual {name} per
        </Typography>
      }
    >
      {choices.map(({ unit, title, subtitle, price }) => (
        <ListItemButton key={unit?.id ?? 'base'} onClick={() => close({ unit })}>
          <ListItemIcon>
            <Inventory />
          </ListItemIcon>
          <ListItemText primary={title} secondary={subtitle} />
          <Typography sx={{ fontWeight: 600 }}>{formatRupiah(price)}</Typography>
        </ListItemButton>
      ))}
    </List>
  );
}
