import Bank from '@mui/icons-material/AccountBalanceOutlined';
import Owed from '@mui/icons-material/AccountBalanceWalletOutlined';
import Orders from '@mui/icons-material/BuildOutlined';
import Expenses from '@mui/icons-material/CallMade';
import CarRepair from '@mui/icons-material/CarRepairOutlined';
import Checklist from '@mui/icons-material/ChecklistRtl';
import Due from '@mui/icons-material/EventRepeatOutlined';
import Goods from '@mui/icons-material/Inventory2Outlined';
import Truck from '@mui/icons-material/LocalShippingOutlined';
import Lock from '@mui/icons-material/LockOutlined';
import Menu from '@mui/icons-material/MoreVert';
import GoodsIn from '@mui/icons-material/MoveToInboxOutlined';
import Notifications from '@mui/icons-material/NotificationsOutlined';
import Pin from '@mui/icons-material/Password';
import Cash from '@mui/icons-material/PaymentsOutlined';
import Customers from '@mui/icons-material/PeopleOutlined';
import Sell from '@mui/icons-material/PointOfSaleOutlined';
import Receipt from '@mui/icons-material/ReceiptLongOutlined';
import Debt from '@mui/icons-material/RequestQuoteOutlined';
import Deposits from '@mui/icons-material/SavingsOutlined';
import Settings from '@mui/icons-material/SettingsOutlined';
import Cart from '@mui/icons-material/ShoppingCartOutlined';
import TwoWheeler from '@mui/icons-material/TwoWheeler';
import Alert from '@mui/material/Alert';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import { useNavigator } from 'kovani_mobile_ui';
import type { ComponentType, ReactElement } from 'react';
import { shiftTileLabel } from '../../cash/recording-mode.ts';
import { DrawerCards, useDrawerNotices } from '../../cash/screens/drawer-cards.tsx';
import { ShiftDrawerScreen } from '../../cash/screens/shift-drawer-screen.tsx';
import { ProductStockScreen } from '../../catalog/screens/product-stock-screen.tsx';
import { sessionHasPermission } from '../../core/access.ts';
import type { Permission } from '../../core/config/roles.ts';
import { call } from '../../core/screens/call.ts';
import { ChoiceSheet } from '../../core/screens/choice-sheet.tsx';
import { useFeedback } from '../../core/screens/feedback.tsx';
import {
  HomeMenuLayout,
  type HomeTile,
  type HomeTileCategory,
  HomeTileGroup,
} from '../../core/screens/home-pieces.tsx';
import { useSession } from '../../core/screens/session.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import { CustomerListScreen } from '../../customers/screens/customer-list-screen.tsx';
import { CashBookScreen } from '../../finance/screens/cash-book-screen.tsx';
import { ExpensesScreen } from '../../finance/screens/expenses-screen.tsx';
import { OutletCashScreen } from '../../finance/screens/outlet-cash-screen.tsx';
import { StockOpnameScreen } from '../../inventory/screens/stock-opname-screen.tsx';
import { CashierScreen } from '../../pos/screens/cashier-screen.tsx';
import { GoodsReceiptsScreen } from '../../purchasing/screens/goods-receipts-screen.tsx';
import { PayablesScreen } from '../../purchasing/screens/payables-screen.tsx';
import { ReorderScreen } from '../../purchasing/screens/reorder-screen.tsx';
import { SuppliersScreen } from '../../purchasing/screens/suppliers-screen.tsx';
import { ReceivablesScreen } from '../../receivables/screens/receivables-screen.tsx';
import { TransactionsScreen } from '../../sales/screens/transactions-screen.tsx';
import { VehiclesScreen } from '../../service_orders/screens/vehicles-screen.tsx';
import { positionLabel } from '../../staff/positions.ts';
import { ChangePinDialog } from '../../staff/screens/change-pin-dialog.tsx';
import { ServiceDueScreen } from '../../workshop/screens/service-due-screen.tsx';
import { useVehicleIntake } from '../../workshop/screens/use-vehicle-intake.tsx';
import { WorkshopOrderListScreen } from '../../workshop/screens/workshop-order-list-screen.tsx';
import { SettingsMenu } from './settings-menu.tsx';
import { StorageNotice } from './storage-notice.tsx';

interface HomeMenuProps {
  businessName: string;
  /** Null where the store has only one. */
  outletName: string | null;
  modulesOff: readonly string[];
}

/** The first screen of a signed-in user: a tile for everything that this person may open. */
export function HomeMenu({ businessName, outletName, modulesOff }: HomeMenuProps) {
  const session = useSession();
  const { push } = useNavigator();
  const drawer = useDrawerNotices();
  const may = (permission: Permission) => sessionHasPermission(session, permission);
  const tile = (
    id: string,
    label: string,
    icon: ComponentType,
    category: HomeTileCategory,
    screen: ReactElement,
  ): HomeTile => ({ id, label, icon, category, open: () => push(screen) });
  const settings = <SettingsMenu />;
  const takeVehicleIn = useVehicleIntake();
  const workshopTiles = [
    may('services.operate') && tile('home-orders', 'Order servis', Orders, 'operational', <WorkshopOrderListScreen />),
    may('services.operate') && tile('home-due', 'Jatuh tempo servis', Due, 'operational', <ServiceDueScreen />),
    may('services.operate') && tile('home-vehicles', 'Kendaraan', TwoWheeler, 'operational', <VehiclesScreen />),
    may('customers.view') && tile('home-customers', 'Pelanggan', Customers, 'operational', <CustomerListScreen />),
    may('sales.checkout') && tile('home-goods', 'Jual sparepart', Sell, 'operational', <CashierScreen />),
    may('sales.view') && tile('home-sales', 'Transaksi', Receipt, 'operational', <TransactionsScreen />),
    drawer !== undefined &&
      may('shift.manage') &&
      tile('home-shift', shiftTileLabel(drawer.mode), Cash, 'money', <ShiftDrawerScreen />),
    may('catalog.view') && tile('home-products', 'Sparepart & stok', Goods, 'catalog', <ProductStockScreen />),
    may('inventory.adjust') && tile('home-opname', 'Stok opname', Checklist, 'purchasing', <StockOpnameScreen />),
    tile('home-settings', 'Pengaturan', Settings, 'settings', settings),
  ].filter((offered) => offered !== false);
  const hasFinance = !modulesOff.includes('finance');
  const buys = !modulesOff.includes('purchasing') && may('purchasing.view');
  const purchaseTiles = [
    buys && tile('home-receipts', 'Terima barang', GoodsIn, 'purchasing', <GoodsReceiptsScreen />),
    buys && tile('home-suppliers', 'Supplier', Truck, 'purchasing', <SuppliersScreen />),
    hasFinance && may('finance.view') && tile('home-payables', 'Utang supplier', Debt, 'money', <PayablesScreen />),
    buys && may('inventory.view') && tile('home-reorder', 'Saran belanja', Cart, 'purchasing', <ReorderScreen />),
  ].filter((offered) => offered !== false);
  const keepsMoney = may('shift.manage') || may('finance.manage');
  /** Who reads reports looks at all outlets first. */
  const branch = outletName !== null && may('reports.view') ? 'ALL' : null;
  const moneyTiles = [
    keepsMoney && tile('home-expenses', 'Pengeluaran', Expenses, 'money', <ExpensesScreen branch={branch} />),
    keepsMoney && tile('home-cash', 'Kas & setoran', Deposits, 'money', <OutletCashScreen branch={branch} />),
    may('finance.view') && tile('home-mutations', 'Kas & bank', Bank, 'money', <CashBookScreen branch={branch} />),
    may('finance.view') && tile('home-receivables', 'Piutang', Owed, 'money', <ReceivablesScreen branch={branch} />),
  ].filter((offered) => offered !== false);
  const position = positionLabel(session.systemRole, session.roleName);
  const lock = useAction(call.staff.signOut);
  return (
    <HomeMenuLayout
      title={businessName}
      subtitle={[`Halo, ${session.name}`, position, outletName].filter(Boolean).join(' · ')}
      actions={<HomeActions onSettings={() => push(settings)} onLock={() => lock.run()} />}
    >
      {session.systemRole === 'OWNER' && <StorageNotice />}
      {drawer && <DrawerCards notices={drawer} />}
      {workshopTiles.length === 1 && purchaseTiles.length === 0 && (
        <Alert severity="info">
          Menu untuk {position} belum tersedia di versi ini.
          <br />
          <Button onClick={() => lock.run()} sx={{ ml: -1 }}>
            {lockLabel}
          </Button>
        </Alert>
      )}
      {may('sales.checkout') && may('services.operate') && (
        <Button
          variant="contained"
          size="large"
          startIcon={<CarRepair />}
          data-testid="home-entry"
          onClick={takeVehicleIn}
          sx={{ minHeight: 60, fontSize: 18, fontWeight: 700 }}
        >
          Kendaraan masuk
        </Button>
      )}
      <HomeTileGroup title="Bengkel" tiles={workshopTiles} />
      <HomeTileGroup title="Pembelian" tiles={purchaseTiles} />
      {hasFinance && <HomeTileGroup title="Keuangan" tiles={moneyTiles} />}
    </HomeMenuLayout>
  );
}

const lockLabel = 'Kunci (ganti pengguna)';

function HomeActions({ onSettings, onLock }: { onSettings: () => void; onLock: () => void }) {
  const { showSheet, showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const changePin = () => void showDialog(<ChangePinDialog />);
  const openMenu = async () => {
    const action = await showSheet<() => void>(
      <ChoiceSheet
        title="Menu"
        choices={[
          { answer: onSettings, icon: Settings, label: 'Pengaturan' },
          { answer: changePin, icon: Pin, label: 'Ganti PIN saya' },
          { answer: onLock, icon: Lock, label: lockLabel },
        ]}
      />,
    );
    action?.();
  };
  return (
    <>
      <IconButton
        color="inherit"
        aria-label="Notifikasi"
        data-testid="home-notifications"
        onClick={() => showMessage('Belum ada notifikasi.')}
      >
        <Notifications />
      </IconButton>
      <IconButton color="inherit" aria-label="Menu" data-testid="home-menu" onClick={openMenu}>
        <Menu />
      </IconButton>
    </>
  );
}
