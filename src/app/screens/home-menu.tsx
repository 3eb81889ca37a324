/*
 * Draws the home page from a title bar with actions, a column of notices about the day and groups
 * of tiles. `HomeMenu` takes the name and position from the session and passes the facts about the
 * store on to `HomeContent`. That one asks for its answers side by side and draws nothing until
 * those that decide the layout are there. The actions in the title bar depend on none of these
 * answers, so they can be used while the content is still awaited.
 */
import Key from '@mui/icons-material/KeyOutlined';
import Lock from '@mui/icons-material/LockOutlined';
import Mail from '@mui/icons-material/MailOutlined';
import Notifications from '@mui/icons-material/NotificationsOutlined';
import Pin from '@mui/icons-material/Password';
import Settings from '@mui/icons-material/SettingsOutlined';
import Sync from '@mui/icons-material/Sync';
import IconButton from '@mui/material/IconButton';
import { useNavigator } from 'kovani_mobile_ui';
import { DrawerCards } from '../../cash/screens/drawer-cards.tsx';
import { BackupNotice } from '../../data_io/screens/backup-notice.tsx';
import { MapReminderCard } from '../../directory/screens/map-reminder-card.tsx';
import { DailyMailScreen } from '../../reports/screens/daily-mail-screen.tsx';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import {
  HomeColumns,
  HomeMenuLayout,
  HomeTileGroup,
  NoticeCard,
  showNotices,
} from '../../screen_pieces/home-pieces.tsx';
import { MenuButton } from '../../screen_pieces/menu-button.tsx';
import { useSession } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useRead, useReadByTheClock } from '../../screen_pieces/use-read.ts';
import { positionLabel } from '../../staff/positions.ts';
import { ChangePinDialog } from '../../staff/screens/change-pin-dialog.tsx';
import { LastingCodeScreen } from '../../sync/screens/lasting-code-screen.tsx';
import { SyncSettingsScreen } from '../../sync/screens/sync-settings-screen.tsx';
import { UnsentNotice } from '../../sync/screens/unsent-notice.tsx';
import { type StoreFacts, useHomeTiles } from './home-tiles.tsx';
import { MoneyToCheck, SaleNotices } from './sale-notices.tsx';
import { SettingsMenu } from './settings-menu.tsx';
import { OnlyHereNotice, StorageNotice, useIsStorageAtRisk } from './storage-notice.tsx';
import { WorkshopNow } from './workshop-now.tsx';

/** The first screen of the front desk and of the owner: how the day goes, and a tile for everything there is to open. */
export function HomeMenu(store: StoreFacts) {
  const session = useSession();
  // May be empty, and is then left out together with its dot: "Halo, Oli · Kasir" with a position,
  // "Halo, Oli" without one.
  const position = positionLabel(session.systemRole, session.roleName);
  return (
    <HomeMenuLayout
      title={store.businessName}
      subtitle={[`Halo, ${session.name}`, position].filter(Boolean).join(' · ')}
      actions={<HomeActions />}
    >
      <HomeContent {...store} />
    </HomeMenuLayout>
  );
}

/** Apart from the title bar, which need not be drawn again for each answer. */
function HomeContent(store: StoreFacts) {
  // Needed for the storage notice alone, which is for the owner.
  const { systemRole } = useSession();
  const { push } = useNavigator();
  // The reads start together in one drawing. A return between them would make them wait for one
  // another, and would break React's rule that hooks run in the same order each time.
  const drawer = useReadByTheClock(call.cash.loadDrawerNotices);
  const home = useReadByTheClock(call.workshop.loadWorkshopHome);
  const dueCount = useRead(call.workshop.countDueVehicles);
  const mapReminder = useRead(call.directory.loadMapReminder);
  const unsent = useReadByTheClock(call.sync.loadLongUnsent);
  const onlyHere = useReadByTheClock(call.dataIo.loadOnlyHereSince);
  // Asked beside the rest, and not only when that is there: the notice would push the tiles down.
  const isStorageAtRisk = useIsStorageAtRisk();
  // Called before the answers are checked, as it is a hook too. Until `home` is there, or where it
  // has no jobs, it gets undefined for their number.
  const groups = useHomeTiles(store, home?.jobs?.all, dueCount);
  // Together: what came later would push a tile away from under a finger.
  if (!drawer || !home || dueCount === undefined || mapReminder === undefined) return null;
  // Null is an answer here as well, and means that there is no notice to show.
  if (unsent === undefined || onlyHere === undefined) return null;
  // Three cases follow from `onlyHere`. Null shows neither notice, false for `isOnServer` warns
  // that the data is on this phone alone, and true offers the card about the emergency code.
  // Comparing with false keeps null out of the second case. The storage notice gives way to the
  // first warning, so the owner doesn't get both at once.
  const isOnPhoneAlone = onlyHere?.isOnServer === false;
  return (
    <HomeColumns
      day={
        <>
          {isOnPhoneAlone && <OnlyHereNotice since={onlyHere.since} />}
          {systemRole === 'OWNER' && isStorageAtRisk && !isOnPhoneAlone && <StorageNotice />}
          {store.backupTroubleSince && <BackupNotice since={store.backupTroubleSince} />}
          {unsent && <UnsentNotice {...unsent} />}
          <DrawerCards notices={drawer} />
          <SaleNotices {...home} />
          <WorkshopNow {...home} dueCount={dueCount} />
          <MoneyToCheck count={home.sales.toCheckCount} />
          {onlyHere?.isOnServer && (
            <NoticeCard
              id="home-paper-code"
              title="Tulis kode darurat di kertas"
              text="Data toko ada di server. Bila HP ini hilang, kode itu membukanya di HP baru."
              icon={Key}
              open={() => push(<LastingCodeScreen />)}
            />
          )}
          {mapReminder && <MapReminderCard reminder={mapReminder} />}
        </>
      }
      tiles={
        <>
          {groups.map(({ title, tiles }) => (
            <HomeTileGroup key={title} title={title} tiles={tiles} />
          ))}
          {home.today && (
            <NoticeCard
              id="home-daily-mail"
              title="Laporan harian"
              text="Ringkasan kemarin ke e-mail pemilik setiap pagi"
              icon={Mail}
              isQuiet
              open={() => push(<DailyMailScreen />)}
            />
          )}
        </>
      }
    />
  );
}

/**
 * Keeps its own hooks, so that a change in the state of signing out draws these buttons again and
 * not the content below. Syncing and settings open as screens over this one, the change of PIN as
 * a dialog.
 */
function HomeActions() {
  const { push, showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  // Signing out is all that locking does here; no screen is opened from this place.
  const lock = useAction(call.staff.signOut);
  return (
    <>
      <IconButton
        color="inherit"
        aria-label="Sinkronkan"
        data-testid="home-sync"
        onClick={() => push(<SyncSettingsScreen />)}
      >
        <Sync />
      </IconButton>
      <IconButton
        color="inherit"
        aria-label="Notifikasi"
        data-testid="home-notifications"
        onClick={() => {
          // One call both points out the notices on the page and gives their number, which then
          // picks the message: 2 gives "2 hal menunggu di halaman ini.", and 0 says that there are
          // none yet.
          const count = showNotices();
          showMessage(count > 0 ? `${count} hal menunggu di halaman ini.` : 'Belum ada notifikasi.');
        }}
      >
        <Notifications />
      </IconButton>
      <MenuButton
        id="home-menu"
        title="Menu"
        choices={[
          { label: 'Pengaturan', icon: Settings, answer: () => void push(<SettingsMenu />) },
          { label: 'Ganti PIN saya', icon: Pin, answer: () => void showDialog(<ChangePinDialog />) },
          { label: 'Kunci (ganti pengguna)', icon: Lock, answer: () => void lock.run() },
        ]}
      />
    </>
  );
}
