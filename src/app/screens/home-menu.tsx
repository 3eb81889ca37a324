import Goods from '@mui/icons-material/Inventory2Outlined';
import Menu from '@mui/icons-material/MoreVert';
import Cash from '@mui/icons-material/PaymentsOutlined';
import Sell from '@mui/icons-material/PointOfSaleOutlined';
import Receipt from '@mui/icons-material/ReceiptLongOutlined';
import Settings from '@mui/icons-material/SettingsOutlined';
import IconButton from '@mui/material/IconButton';
import MuiMenu from '@mui/material/Menu';
import MenuItem from '@mui/material/MenuItem';
import { useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import { shiftTileLabel } from '../../cash/recording-mode.ts';
import { DrawerCards, useDrawerNotices } from '../../cash/screens/drawer-cards.tsx';
import { ShiftDrawerScreen } from '../../cash/screens/shift-drawer-screen.tsx';
import { ProductStockScreen } from '../../catalog/screens/product-stock-screen.tsx';
import { sessionHasPermission } from '../../core/access.ts';
import { call } from '../../core/screens/call.ts';
import { HomeMenuLayout, type HomeTile, HomeTileGroup } from '../../core/screens/home-pieces.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import type { UserSession } from '../../core/session.ts';
import { CashierScreen } from '../../pos/screens/cashier-screen.tsx';
import { TransactionsScreen } from '../../sales/screens/transactions-screen.tsx';
import { positionLabel } from '../../staff/positions.ts';
import { SettingsMenu } from './settings-menu.tsx';
import { StorageNotice } from './storage-notice.tsx';

/** The first screen of a signed-in user: a tile for everything that this person may open. */
export function HomeMenu({ session, businessName }: { session: UserSession; businessName: string }) {
  const { push } = useNavigator();
  const drawer = useDrawerNotices();
  const openSettings = () => push(<SettingsMenu session={session} />);
  const workshopTiles: HomeTile[] = [];
  if (sessionHasPermission(session, 'sales.checkout')) {
    workshopTiles.push({
      id: 'home-goods',
      label: 'Jual sparepart',
      icon: Sell,
      category: 'operational',
      open: () => push(<CashierScreen session={session} />),
    });
  }
  if (sessionHasPermission(session, 'sales.view')) {
    workshopTiles.push({
      id: 'home-sales',
      label: 'Transaksi',
      icon: Receipt,
      category: 'operational',
      open: () => push(<TransactionsScreen session={session} />),
    });
  }
  if (drawer && sessionHasPermission(session, 'shift.manage')) {
    workshopTiles.push({
      id: 'home-shift',
      label: shiftTileLabel(drawer.mode),
      icon: Cash,
      category: 'money',
      open: () => push(<ShiftDrawerScreen session={session} />),
    });
  }
  if (sessionHasPermission(session, 'catalog.view')) {
    workshopTiles.push({
      id: 'home-products',
      label: 'Sparepart & stok',
      icon: Goods,
      category: 'catalog',
      open: () => push(<ProductStockScreen />),
    });
  }
  workshopTiles.push({
    id: 'home-settings',
    label: 'Pengaturan',
    icon: Settings,
    category: 'settings',
    open: openSettings,
  });
  return (
    <HomeMenuLayout
      title={businessName}
      subtitle={`Halo, ${session.name} · ${positionLabel(session.systemRole, session.roleName)}`}
      actions={<HomeActions onSettings={openSettings} />}
    >
      {session.systemRole === 'OWNER' && <StorageNotice />}
      {drawer && <DrawerCards session={session} notices={drawer} />}
      <HomeTileGroup title="Bengkel" tiles={workshopTiles} />
    </HomeMenuLayout>
  );
}

function HomeActions({ onSettings }: { onSettings: () => void }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const lock = useAction(call.signOut);
  const choose = (action: () => void) => () => {
    setAnchor(null);
    action();
  };
  return (
    <>
      <IconButton
        color="inherit"
        aria-label="Menu"
        data-testid="home-menu"
        onClick={(event) => setAnchor(event.currentTarget)}
      >
        <Menu />
      </IconButton>
      <MuiMenu open={anchor !== null} anchorEl={anchor} onClose={() => setAnchor(null)}>
        <MenuItem onClick={choose(onSettings)}>Pengaturan</MenuItem>
        <MenuItem onClick={choose(lock.run)}>Kunci (ganti pengguna)</MenuItem>
      </MuiMenu>
    </>
  );
}
