import Goods from '@mui/icons-material/Inventory2Outlined';
import Package from '@mui/icons-material/RedeemOutlined';
import List from '@mui/material/List';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import { useClose } from 'kovani_mobile_ui';

/** Asks what is new, and closes with true for a package. */
export function NewProductSheet() {
  const close = useClose<boolean>();
  return (
    <List>
      <ListItemButton onClick={() => close(false)}>
        <ListItemIcon>
          <Goods />
        </ListItemIcon>
        <ListItemText primary="Barang" secondary="Deterjen, plastik, pewangi… punya stok sendiri" />
      </ListItemButton>
      <ListItemButton onClick={() => close(true)}>
        <ListItemIcon>
          <Package />
        </ListItemIcon>
        <ListItemText
          primary="Paket barang"
          secondary="Gabungan beberapa barang dengan satu harga; stok diambil dari isinya"
        />
      </ListItemButton>
    </List>
  );
}
