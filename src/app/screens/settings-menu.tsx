/*
 * Shows the settings list, each row with a title, often a line on its present state, and the
 * screen or dialog that it opens. Seven reads run first, and the list is drawn only when all of
 * them have answered. The rows are then built as one array in display order, with false or null in
 * place of what this user doesn't get. Most rows are plain objects drawn by the row component at
 * the end, but a finished element may stand among them and is drawn as it is.
 */
import Backup from '@mui/icons-material/BackupOutlined';
import Staff from '@mui/icons-material/BadgeOutlined';
import Workshop from '@mui/icons-material/BuildOutlined';
import ChevronRight from '@mui/icons-material/ChevronRight';
import Cloud from '@mui/icons-material/CloudOutlined';
import Help from '@mui/icons-material/HelpOutlined';
import History from '@mui/icons-material/History';
import Goods from '@mui/icons-material/Inventory2Outlined';
import Outlets from '@mui/icons-material/LocationCityOutlined';
import Mail from '@mui/icons-material/MailOutlined';
import Diagnostics from '@mui/icons-material/MonitorHeartOutlined';
import Pin from '@mui/icons-material/Password';
import Payments from '@mui/icons-material/PaymentsOutlined';
import Cash from '@mui/icons-material/PointOfSaleOutlined';
import Services from '@mui/icons-material/PriceChangeOutlined';
import Print from '@mui/icons-material/PrintOutlined';
import Points from '@mui/icons-material/StarsOutlined';
import Store from '@mui/icons-material/StorefrontOutlined';
import Update from '@mui/icons-material/SystemUpdateAlt';
import WhatsApp from '@mui/icons-material/WhatsApp';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import { MaxWidthContainer, Screen, useNavigator } from 'kovani_mobile_ui';
import { type ComponentType, isValidElement, type ReactElement } from 'react';
import { cashModeLabels } from '../../cash/recording-mode.ts';
import { CashModeScreen } from '../../cash/screens/cash-mode-screen.tsx';
import { PaymentSettingsScreen } from '../../cash/screens/payment-settings-screen.tsx';
import { ProductStockScreen } from '../../catalog/screens/product-stock-screen.tsx';
import { outletLabel } from '../../core/outlets.ts';
import { PointsProgrammeScreen } from '../../customers/screens/points-programme-screen.tsx';
import { BackupScreen } from '../../data_io/screens/backup-screen.tsx';
import { SendOutletPoint } from '../../directory/screens/send-outlet-point.tsx';
import { ServicePriceListScreen } from '../../price_list/screens/service-price-list-screen.tsx';
import { printerStateText } from '../../printing/printer-settings.ts';
import { PrinterSettingsScreen } from '../../printing/screens/printer-settings-screen.tsx';
import { DailyMailScreen } from '../../reports/screens/daily-mail-screen.tsx';
import { call } from '../../screen_pieces/call.ts';
import { RowList } from '../../screen_pieces/list-row.tsx';
import { useMayCall, useSession } from '../../screen_pieces/session.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import { ActivityLogScreen } from '../../staff/screens/activity-log-screen.tsx';
import { ChangePinDialog } from '../../staff/screens/change-pin-dialog.tsx';
import { StaffListScreen } from '../../staff/screens/staff-list-screen.tsx';
import { BranchSettingsScreen } from '../../store/screens/branch-settings-screen.tsx';
import { BusinessProfileScreen } from '../../store/screens/business-profile-screen.tsx';
import { DiagnosticsScreen } from '../../support/screens/diagnostics-screen.tsx';
import { SupportHelpScreen } from '../../support/screens/support-help-screen.tsx';
import { SyncSettingsScreen } from '../../sync/screens/sync-settings-screen.tsx';
import { WhatsAppSettingsScreen } from '../../sync/screens/whatsapp-settings-screen.tsx';
import { UpdateScreen } from '../../updates/screens/update-screen.tsx';
import { workshopModeLabels } from '../../workshop/mode-labels.ts';
import { WorkshopSettingsScreen } from '../../workshop/screens/workshop-settings-screen.tsx';

/**
 * What a plain row needs. Rows that bring their own component don't use this shape, they stand in
 * the array as elements.
 */
interface SettingsRow {
  /**
   * Serves as the React key and as the test id of the row, so it must be unique in the list.
   */
  id: string;
  title: string;
  /**
   * The second line of the row. Some rows have a fixed description here, others a value from the
   * reads. Without it only the title is shown.
   */
  state?: string;
  icon: ComponentType;
  /**
   * An element that is ready to be shown, not a component. It is mounted when the row is tapped,
   * so building the list starts none of these screens.
   */
  screen: ReactElement;
  /**
   * Set for a screen that is a dialog. If it is left out, the row pushes its screen as a full
   * page.
   */
  isDialog?: boolean;
}

/** Every settings area that the user may open, with its present state. A new one gets its row here. */
export function SettingsMenu() {
  // Hides rows by the calls that their screens depend on. Price list and products ask for the same
  // calls here as on their home tiles, so both ways to those screens open and close together. Rows
  // without such a condition are there for whoever gets to this menu.
  const mayCall = useMayCall();
  /** Whose outlets have a public page to look after. */
  const isManager = useSession().systemRole === 'MANAGER';
  // All the reads are started in the same render, before the first possible return. They don't
  // wait for one another, and the hooks keep their order while the answers come in.
  const printer = useRead(call.printing.loadMobilePrinterSettings);
  const drawer = useRead(call.cash.loadDrawerNotices);
  const sync = useRead(call.sync.loadSyncStatus);
  const outlets = useRead(call.store.loadOutletList);
  const workshop = useRead(call.workshop.loadWorkshopSettings);
  const diagnostics = useRead(call.support.loadDiagnostics);
  // Unlike the other reads, this one may answer with null, which means that there is nothing to
  // propose. That is why the check below compares it with undefined: testing it for being falsy,
  // like the others, would leave the page blank for good in that case.
  const pointProposal = useRead(call.directory.loadPointProposal);
  // Together: a row or a line that came later would push the others away from under a finger.
  if (!printer || !drawer || !sync || !outlets || !workshop || !diagnostics || pointProposal === undefined) {
    // Has the same title as the finished page, so only the list is missing during the wait.
    return <Screen title="Pengaturan">{null}</Screen>;
  }
  // May be missing, and then the outlet row reads 'HP ini: -'.
  const { deviceOutlet } = outlets;
  // Four kinds of entry are allowed: a row, an element, false from a permission that is missing,
  // and null when no outlet point is proposed. An element must bring its own key, as
  // 'outlet-point' does, because only plain rows get theirs from the id. The outlet row has two
  // ways in, so a manager sees it even without the right to load the outlet form. States are
  // worked out here from the reads: sync that is on but has no device code gives 'Aktif · -', and
  // sync that is off gives 'Mati' whatever the code is.
  const rows: (SettingsRow | ReactElement | false | null)[] = [
    mayCall(call.workshop.saveWorkshopSettings) && {
      id: 'settings-workshop',
      title: 'Setelan bengkel',
      state: `${workshopModeLabels[workshop.settings.mode]} · lift, setujui di tempat, nama mekanik di nota`,
      icon: Workshop,
      screen: <WorkshopSettingsScreen />,
    },
    mayCall(call.priceList.loadPriceList) && {
      id: 'settings-services',
      title: 'Jasa & harga',
      state: 'Harga per jenis kendaraan',
      icon: Services,
      screen: <ServicePriceListScreen />,
    },
    {
      id: 'settings-profile',
      title: 'Profil usaha & struk',
      icon: Store,
      screen: <BusinessProfileScreen />,
    },
    pointProposal && <SendOutletPoint key="outlet-point" proposal={pointProposal} />,
    mayCall(call.catalog.loadInventoryList, call.catalog.loadProductVariants) && {
      id: 'settings-products',
      title: 'Sparepart & stok',
      state: 'Harga jual, stok minimum, stok masuk',
      icon: Goods,
      screen: <ProductStockScreen />,
    },
    mayCall(call.cash.updatePaymentSettings) && {
      id: 'settings-payments',
      title: 'Cara bayar & QRIS',
      state: 'Tunai, transfer, QRIS, e-wallet',
      icon: Payments,
      screen: <PaymentSettingsScreen />,
    },
    mayCall(call.customers.savePointsProgramme) && {
      id: 'settings-points',
      title: 'Program poin',
      state: 'Poin, tingkat member, hadiah ulang tahun',
      icon: Points,
      screen: <PointsProgrammeScreen />,
    },
    mayCall(call.sync.saveWhatsAppSettings) && {
      id: 'settings-whatsapp',
      title: 'WhatsApp',
      state: 'Pesan ke pelanggan',
      icon: WhatsApp,
      screen: <WhatsAppSettingsScreen />,
    },
    mayCall(call.staff.loadStaffList) && {
      id: 'settings-staff',
      title: 'Staf & PIN',
      state: 'Tambah kasir & mekanik, ubah peran & PIN, nonaktifkan',
      icon: Staff,
      screen: <StaffListScreen />,
    },
    (mayCall(call.store.loadOutletForm) || isManager) && {
      id: 'settings-branches',
      title: 'Cabang',
      state: `HP ini: ${deviceOutlet ? outletLabel(deviceOutlet) : '-'}`,
      icon: Outlets,
      screen: <BranchSettingsScreen />,
    },
    {
      id: 'settings-own-pin',
      title: 'Ganti PIN saya',
      icon: Pin,
      screen: <ChangePinDialog />,
      isDialog: true,
    },
    {
      id: 'settings-cash-mode',
      title: 'Cara mencatat uang laci',
      state: cashModeLabels[drawer.mode],
      icon: Cash,
      screen: <CashModeScreen />,
    },
    {
      id: 'settings-printer',
      title: 'Printer struk',
      state: printerStateText(printer),
      icon: Print,
      screen: <PrinterSettingsScreen />,
    },
    {
      id: 'settings-sync',
      title: 'Sinkronisasi',
      state: sync.enabled ? `Aktif · ${sync.deviceCode ?? '-'}` : 'Mati',
      icon: Cloud,
      screen: <SyncSettingsScreen />,
    },
    {
      id: 'settings-backup',
      title: 'Backup & ekspor data',
      icon: Backup,
      screen: <BackupScreen />,
    },
    mayCall(call.reports.loadDailyEmailPage) && {
      id: 'settings-daily-mail',
      title: 'Laporan harian',
      state: 'Ringkasan kemarin ke e-mail pemilik setiap pagi',
      icon: Mail,
      screen: <DailyMailScreen />,
    },
    {
      id: 'settings-help',
      title: 'Bantuan',
      state: 'Lapor kendala dan baca balasan tim Kovani',
      icon: Help,
      screen: <SupportHelpScreen />,
    },
    {
      id: 'settings-updates',
      title: 'Pembaruan aplikasi',
      state: 'Periksa pembaruan · Stabil atau Beta',
      icon: Update,
      screen: <UpdateScreen />,
    },
    {
      id: 'settings-diagnostics',
      title: 'Diagnostik',
      state: `Laporan kesehatan ke penjual: ${diagnostics.settings.enabled ? 'aktif' : 'mati'}`,
      icon: Diagnostics,
      screen: <DiagnosticsScreen />,
    },
    mayCall(call.staff.loadActivityLog) && {
      id: 'settings-activity',
      title: 'Aktivitas',
      state: 'Siapa melakukan apa, dan kapan',
      icon: History,
      screen: <ActivityLogScreen />,
    },
  ];
  // React draws nothing for false and null, so the entries that were left out need no filter. The
  // element test must come before the spread: an element is an object too, and would otherwise be
  // taken for a row and lose its own component.
  return (
    <Screen title="Pengaturan">
      <MaxWidthContainer>
        <RowList>
          {rows.map((row) => row && (isValidElement(row) ? row : <SettingsMenuRow key={row.id} {...row} />))}
        </RowList>
      </MaxWidthContainer>
    </Screen>
  );
}

/**
 * The icon is renamed with a capital letter because JSX takes a lowercase tag for an HTML element.
 */
function SettingsMenuRow({ id, title, state, icon: Icon, screen, isDialog }: SettingsRow) {
  const { push, showDialog } = useNavigator();
  // Both ways take the same element, and only the flag decides between them. At present the change
  // of PIN is the one row that opens over the list, the others leave it for a page of their own.
  return (
    <ListItemButton data-testid={id} onClick={() => (isDialog ? showDialog(screen) : push(screen))}>
      <ListItemIcon>
        <Icon />
      </ListItemIcon>
      <ListItemText primary={title} secondary={state} />
      <ChevronRight />
    </ListItemButton>
  );
}
