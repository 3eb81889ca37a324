/*
 * Builds the tiles of the home menu in titled groups, leaving out those the signed-in user or the
 * store's set-up rules out. The hook first collects its conditions: what the session may call,
 * which modules are off, whether there are lifts. Then one large literal lists the tiles in
 * display order, each behind its own conditions, and the last line drops the entries that came out
 * as false. A tile carries a ready-made screen element, and its open function pushes that element
 * onto the navigator. The caller supplies the store facts and, if it has them, two counts to show
 * on tiles.
 */
import Bank from '@mui/icons-material/AccountBalanceOutlined';
import Owed from '@mui/icons-material/AccountBalanceWalletOutlined';
import Orders from '@mui/icons-material/BuildOutlined';
import Expenses from '@mui/icons-material/CallMade';
import Checklist from '@mui/icons-material/ChecklistRtl';
import Due from '@mui/icons-material/EventRepeatOutlined';
import Lift from '@mui/icons-material/GarageOutlined';
import Parcel from '@mui/icons-material/HourglassTopOutlined';
import Report from '@mui/icons-material/InsightsOutlined';
import Goods from '@mui/icons-material/Inventory2Outlined';
import Truck from '@mui/icons-material/LocalShippingOutlined';
import GoodsIn from '@mui/icons-material/MoveToInboxOutlined';
import Evening from '@mui/icons-material/NightlightOutlined';
import Cash from '@mui/icons-material/PaymentsOutlined';
import Customers from '@mui/icons-material/PeopleOutlined';
import Commissions from '@mui/icons-material/Percent';
import Sell from '@mui/icons-material/PointOfSaleOutlined';
import Prices from '@mui/icons-material/PriceChangeOutlined';
import Receipt from '@mui/icons-material/ReceiptLongOutlined';
import Debt from '@mui/icons-material/RequestQuoteOutlined';
import Deposits from '@mui/icons-material/SavingsOutlined';
import Settings from '@mui/icons-material/SettingsOutlined';
import Cart from '@mui/icons-material/ShoppingCartOutlined';
import TwoWheeler from '@mui/icons-material/TwoWheeler';
import Board from '@mui/icons-material/ViewKanbanOutlined';
import { useNavigator } from 'kovani_mobile_ui';
import type { ComponentType, ReactElement } from 'react';
import { shiftTileLabel } from '../../cash/recording-mode.ts';
import { ShiftDrawerScreen } from '../../cash/screens/shift-drawer-screen.tsx';
import { ProductStockScreen } from '../../catalog/screens/product-stock-screen.tsx';
import { CommissionsScreen } from '../../commissions/screens/commissions-screen.tsx';
import { CustomerListScreen } from '../../customers/screens/customer-list-screen.tsx';
import { CashBookScreen } from '../../finance/screens/cash-book-screen.tsx';
import { ExpensesScreen } from '../../finance/screens/expenses-screen.tsx';
import { OutletCashScreen } from '../../finance/screens/outlet-cash-screen.tsx';
import { StockOpnameScreen } from '../../inventory/screens/stock-opname-screen.tsx';
import { CashierScreen } from '../../pos/screens/cashier-screen.tsx';
import { ServicePriceListScreen } from '../../price_list/screens/service-price-list-screen.tsx';
import { GoodsReceiptsScreen } from '../../purchasing/screens/goods-receipts-screen.tsx';
import { PayablesScreen } from '../../purchasing/screens/payables-screen.tsx';
import { ReorderScreen } from '../../purchasing/screens/reorder-screen.tsx';
import { SuppliersScreen } from '../../purchasing/screens/suppliers-screen.tsx';
import { ReceivablesScreen } from '../../receivables/screens/receivables-screen.tsx';
import { DayCloseScreen } from '../../reports/screens/day-close-screen.tsx';
import { WorkshopReportScreen } from '../../reports/screens/workshop-report-screen.tsx';
import { TransactionsScreen } from '../../sales/screens/transactions-screen.tsx';
import { call } from '../../screen_pieces/call.ts';
import type { HomeTile, HomeTileCategory } from '../../screen_pieces/home-pieces.tsx';
import { useMay, useMayCall } from '../../screen_pieces/session.tsx';
import { VehiclesScreen } from '../../service_orders/screens/vehicles-screen.tsx';
import { BayBoardScreen } from '../../workshop/screens/bay-board-screen.tsx';
import { ServiceDueScreen } from '../../workshop/screens/service-due-screen.tsx';
import { SpecialOrderListScreen } from '../../workshop/screens/special-order-list-screen.tsx';
import { WorkshopBoardScreen } from '../../workshop/screens/workshop-board-screen.tsx';
import { WorkshopOrderListScreen } from '../../workshop/screens/workshop-order-list-screen.tsx';
import type { RootState } from '../root-state.ts';
import { SettingsMenu } from './settings-menu.tsx';

/**
 * A cut of RootState, so that the root screen can spread its loaded state straight into a home
 * screen. The tiles need five of these fields. The businessName and backupTroubleSince fields
 * travel along for the home screens that take the same type as their props.
 */
export type StoreFacts = Pick<
  RootState,
  'businessName' | 'outletName' | 'seesWholeStore' | 'modulesOff' | 'hasLifts' | 'cashMode' | 'backupTroubleSince'
>;

/**
 * Everything that the user may open from the home menu, in its order. A new screen gets its line here, and asks for what
 * it reads first.
 */
export function useHomeTiles(store: StoreFacts, jobCount = 0, dueCount = 0) {
  // The modulesOff list names what is switched off, so a module that is absent from it counts as
  // on.
  const { outletName, seesWholeStore, modulesOff, hasLifts, cashMode } = store;
  // This hook and the permission hooks below run unconditionally, as React wants the same hooks in
  // the same order at each render. The conditions further down work on their results only, so a
  // tile may come or go between renders without disturbing that order.
  const { push } = useNavigator();
  // Asked once here and then used as a plain function inside the list. It is handed the calls
  // themselves, without parentheses, so asking whether the user may open a screen loads nothing.
  const mayCall = useMayCall();
  /** Mechanics have their own jobs before them, and find all others on the board. */
  const isDesk = useMay('sales.checkout');
  // Serves only the choice of branch below. A store with a named outlet and a user who may view
  // reports gives 'ALL'. If the outlet name is null, or the permission is missing, the finance
  // screens get null instead.
  const seesReports = useMay('reports.view');
  // Turns one line of the list into a HomeTile. The screen element is created while the menu
  // renders, but it is mounted only once open pushes it, so a screen starts no reads before it is
  // opened. Its props are those of the render that made the tile. The count stays 0 unless it is
  // given, which only the board and the service reminders do.
  const tile = (
    id: string,
    label: string,
    icon: ComponentType,
    category: HomeTileCategory,
    screen: ReactElement,
    count = 0,
  ): HomeTile => ({ id, label, icon, category, count, open: () => push(screen) });

  // Taken apart by area to keep the conditions below short. They are passed to mayCall as
  // references and are not run in this hook.
  const { cash, catalog, commissions, customers, finance, inventory, pos } = call;
  const { priceList, purchasing, receivables, reports, sales, serviceOrders, workshop } = call;
  // Switches off three of the four tiles under 'Pembelian'. With modulesOff = ['purchasing'],
  // goods receipts, suppliers and shopping suggestions go, while 'home-payables' may stay, because
  // it depends on the finance module.
  const buys = !modulesOff.includes('purchasing');
  // Governs the whole 'Keuangan' group and also the supplier debts under 'Pembelian'. With
  // modulesOff = ['finance'], 'Keuangan' ends up without a tile and 'home-payables' is gone too,
  // while the other purchasing tiles are untouched.
  const hasFinance = !modulesOff.includes('finance');
  /** Who reads reports looks at all outlets first. */
  const branch = outletName !== null && seesReports ? 'ALL' : null;

  // The order here is the order on screen. Each condition must be a real boolean: a chain of &&
  // yields either its tile or false, and the filter at the end removes nothing but false, so a
  // number or a string as a guard would not fit the type. The category is separate from the group:
  // 'home-commissions' stands under 'Bengkel' and is still 'money'. Keep 'settings' on the last
  // tile of the first group, since the mechanics' menu leaves that tile out by this category. That
  // tile has no condition, so the first group is never empty.
  const groups: { title: string; offered: (HomeTile | false)[] }[] = [
    {
      title: 'Bengkel',
      offered: [
        mayCall(workshop.loadWorkshopBoard) &&
          tile('home-board', 'Papan bengkel', Board, 'operational', <WorkshopBoardScreen />, jobCount),
        hasLifts &&
          mayCall(workshop.groupOrdersByBay) &&
          tile('home-bays', 'Papan per lift', Lift, 'operational', <BayBoardScreen />),
        isDesk &&
          mayCall(serviceOrders.loadOrderList) &&
          tile('home-orders', 'Order servis', Orders, 'operational', <WorkshopOrderListScreen />),
        isDesk &&
          mayCall(workshop.dueServiceReminders) &&
          tile('home-due', 'Jatuh tempo servis', Due, 'operational', <ServiceDueScreen />, dueCount),
        mayCall(workshop.waitingSpecialOrderLines, workshop.loadServiceOrder) &&
          tile('home-ordered', 'Part dipesan', Parcel, 'operational', <SpecialOrderListScreen />),
        mayCall(reports.buildWorkshopReport) &&
          tile('home-report', 'Laporan bengkel', Report, 'operational', <WorkshopReportScreen />),
        mayCall(commissions.loadCommissionRules) &&
          tile('home-commissions', 'Komisi mekanik', Commissions, 'money', <CommissionsScreen />),
        mayCall(serviceOrders.searchVehicles) &&
          tile('home-vehicles', 'Kendaraan', TwoWheeler, 'operational', <VehiclesScreen />),
        mayCall(customers.loadCustomerList) &&
          tile('home-customers', 'Pelanggan', Customers, 'operational', <CustomerListScreen />),
        mayCall(pos.loadCashierCatalog, pos.loadCashierCart) &&
          tile('home-goods', 'Jual sparepart', Sell, 'operational', <CashierScreen />),
        mayCall(sales.loadTransactions) &&
          tile('home-sales', 'Transaksi', Receipt, 'operational', <TransactionsScreen />),
        mayCall(cash.loadShiftScreen, cash.openShift) &&
          tile('home-shift', shiftTileLabel(cashMode), Cash, 'money', <ShiftDrawerScreen />),
        mayCall(reports.loadDayClose) && tile('home-eod', 'Tutup hari', Evening, 'operational', <DayCloseScreen />),
        mayCall(priceList.loadPriceList) &&
          tile('home-services', 'Jasa & harga', Prices, 'catalog', <ServicePriceListScreen />),
        mayCall(catalog.loadInventoryList, catalog.loadProductVariants) &&
          tile('home-products', 'Sparepart & stok', Goods, 'catalog', <ProductStockScreen />),
        mayCall(inventory.listStockOpnames, inventory.createStockOpname) &&
          tile('home-opname', 'Stok opname', Checklist, 'purchasing', <StockOpnameScreen />),
        tile('home-settings', 'Pengaturan', Settings, 'settings', <SettingsMenu />),
      ],
    },
    {
      title: 'Pembelian',
      offered: [
        buys &&
          mayCall(purchasing.listGoodsReceipts) &&
          tile('home-receipts', 'Terima barang', GoodsIn, 'purchasing', <GoodsReceiptsScreen />),
        buys &&
          mayCall(purchasing.loadSupplierList) &&
          tile('home-suppliers', 'Supplier', Truck, 'purchasing', <SuppliersScreen />),
        hasFinance &&
          seesWholeStore &&
          mayCall(purchasing.listPayables) &&
          tile('home-payables', 'Utang supplier', Debt, 'money', <PayablesScreen />),
        buys &&
          mayCall(purchasing.listReorderSuggestions) &&
          tile('home-reorder', 'Saran belanja', Cart, 'purchasing', <ReorderScreen />),
      ],
    },
    {
      title: 'Keuangan',
      offered: [
        hasFinance &&
          mayCall(finance.loadExpenses, finance.loadExpenseForm) &&
          tile('home-expenses', 'Pengeluaran', Expenses, 'money', <ExpensesScreen branch={branch} />),
        hasFinance &&
          mayCall(finance.loadOutletCash) &&
          tile('home-cash', 'Kas & setoran', Deposits, 'money', <OutletCashScreen branch={branch} />),
        hasFinance &&
          mayCall(finance.loadCashBook) &&
          tile('home-mutations', 'Kas & bank', Bank, 'money', <CashBookScreen branch={branch} />),
        hasFinance &&
          mayCall(receivables.listReceivables) &&
          tile('home-receivables', 'Piutang', Owed, 'money', <ReceivablesScreen branch={branch} />),
      ],
    },
  ];
  // Strict comparison with false also tells TypeScript that only HomeTile entries remain. Groups
  // are not filtered themselves: someone without any finance permission still gets { title:
  // 'Keuangan', tiles: [] }, so whoever draws the titles must reckon with an empty group.
  return groups.map(({ title, offered }) => ({ title, tiles: offered.filter((entry) => entry !== false) }));
}
