/*
 * Shows the outlets of a store, lets a manager add or edit them, and offers to move this device to
 * another outlet. One read of the outlet list feeds the device card, the note on missing codes,
 * the main rows and the archived rows; until it arrives, just the frame of the screen is drawn.
 * What a tap does is decided in the screen as an OutletAction and handed down, so the rows know
 * nothing of permissions. An outlet stands in one of two lists: the main one while archived_at is
 * null, the folded one once it has a date.
 */
import Archive from '@mui/icons-material/ArchiveOutlined';
import Edit from '@mui/icons-material/EditOutlined';
import ExpandLess from '@mui/icons-material/ExpandLess';
import ExpandMore from '@mui/icons-material/ExpandMore';
import MapIcon from '@mui/icons-material/MapOutlined';
import Storefront from '@mui/icons-material/Storefront';
import SwapHoriz from '@mui/icons-material/SwapHoriz';
import Warehouse from '@mui/icons-material/WarehouseOutlined';
import Alert from '@mui/material/Alert';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import CardContent from '@mui/material/CardContent';
import ListItem from '@mui/material/ListItem';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { MaxWidthContainer, SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { type ComponentType, useState } from 'react';
import { formatDayMonthTime } from '../../core/dates.ts';
import { outletLabel } from '../../core/outlets.ts';
import { PublicProfileScreen } from '../../directory/screens/public-profile-screen.tsx';
import { call } from '../../screen_pieces/call.ts';
import { RowList } from '../../screen_pieces/list-row.tsx';
import { ListScreen } from '../../screen_pieces/list-screen.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { StatusLabel } from '../../screen_pieces/status-labels.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { OutletList, OutletRow } from '../outlet-list.ts';
import { outletFacts, outletLabels } from '../outlet-text.ts';
import { OutletFormScreen } from './outlet-form-screen.tsx';
import { useDeviceMove } from './use-device-move.tsx';

/** All outlets of the store, and the one for which this device works. */
export function BranchSettingsScreen() {
  const list = useRead(call.store.loadOutletList);
  // Ids of outlets whose public page may be opened from here. This matters just for who can't
  // manage outlets, and it loads apart from the list, so the rows may be drawn before it is there.
  const mapOutlets = useRead(call.directory.listMapOutlets);
  const mayManage = useMay('branches.manage');
  const { push } = useNavigator();
  // Null opens the same form empty, for a new outlet; an id opens it for that outlet.
  const open = (outletId: string | null) => push(<OutletFormScreen outletId={outletId} />);
  const edit: OutletAction = { icon: Edit, run: ({ id }) => open(id) };
  const editPage: OutletAction = { icon: MapIcon, run: ({ id }) => push(<PublicProfileScreen outletId={id} />) };
  // The order decides: a manager gets the edit form even for an outlet that is in mapOutlets.
  // Anybody else gets the page editor for an outlet in mapOutlets and null for the others. While
  // mapOutlets is still loading, the optional call gives undefined, so those rows start without an
  // action and gain one when the ids arrive.
  const actionFor = ({ id }: OutletRow) => (mayManage ? edit : mapOutlets?.includes(id) ? editPage : null);
  return (
    <ListScreen title="Cabang" add={mayManage && { label: 'Tambah cabang', onClick: () => open(null) }}>
      {list && (
        <MaxWidthContainer>
          <Stack sx={{ gap: 1.5 }}>
            <DeviceOutletCard list={list} mayMove={mayManage} />
            <MissingCodes outlets={list.outlets} />
            <SectionHeader title="Daftar cabang" />
            <RowList>
              {list.outlets
                .filter(({ archived_at }) => archived_at === null)
                .map((outlet) => (
                  <OutletItem
                    key={outlet.id}
                    outlet={outlet}
                    icon={outlet.type === 'WAREHOUSE' ? Warehouse : Storefront}
                    facts={outletFacts(outlet)}
                    action={actionFor(outlet)}
                  />
                ))}
            </RowList>
            <ArchivedOutlets outlets={list.outlets} action={mayManage ? edit : null} />
          </Stack>
        </MaxWidthContainer>
      )}
    </ListScreen>
  );
}

/**
 * Names the outlet for which this device records and holds the button that moves it. The button
 * needs three things together: a device that can move, a user who may move it, and an open store
 * other than the present one.
 */
function DeviceOutletCard({ list, mayMove }: { list: OutletList; mayMove: boolean }) {
  // The device may have no outlet: the card then shows a dash, and with syncing off the comparison
  // below is undefined === false, so no move is offered.
  const { deviceOutlet, syncEnabled, outlets } = list;
  const moveDevice = useDeviceMove();
  // Warehouses and inactive outlets are no target for a device. The present store may be in this
  // list too, which is why the button also looks for one with isDevice unset: with stores A (this
  // device) and B it shows, with A alone it doesn't.
  const openStores = outlets.filter(({ active, type }) => active === 1 && type === 'STORE');
  // A device that has stopped syncing may still stand in another outlet than the main one, and must get away from there.
  const canMove = syncEnabled || deviceOutlet?.isDefault === false;
  return (
    <Card>
      <CardContent>
        <Typography color="textSecondary">Cabang HP ini</Typography>
        <Typography component="h2" variant="h6">
          {deviceOutlet ? outletLabel(deviceOutlet) : '-'}
        </Typography>
        <Typography variant="body2" color="textSecondary">
          {syncEnabled
            ? 'Order, kas, shift, stok, dan laporan di HP ini dicatat untuk cabang ini.'
            : 'Nyalakan sinkronisasi agar HP di cabang lain berbagi data toko yang sama.'}
        </Typography>
        {canMove && mayMove && openStores.some(({ isDevice }) => !isDevice) && (
          <Button
            variant="outlined"
            startIcon={<SwapHoriz />}
            disabled={moveDevice.busy}
            onClick={() => moveDevice.run(openStores)}
            sx={{ mt: 2 }}
          >
            Pindahkan HP ini
          </Button>
        )}
      </CardContent>
    </Card>
  );
}

/**
 * Asks for the codes that are still missing, by the names of the outlets.
 */
function MissingCodes({ outlets }: { outlets: readonly OutletRow[] }) {
  // An empty code counts as missing just like null. Warehouses are asked for a code too, inactive
  // outlets are not.
  const names = outlets.filter(({ active, code }) => active === 1 && !code).map(({ name }) => name);
  // The length counts the whole list, archived and inactive outlets included: one active outlet
  // without a code plus one archived outlet makes 2, and the note appears. A store with a single
  // outlet never sees it.
  if (outlets.length < 2 || names.length === 0) return null;
  return (
    <Alert severity="info">
      Isi kode cabang untuk {names.join(', ')} agar nomor dokumennya memakai kode cabang (mis. CMH-H2-20261019-0007).
      Tanpa kode, nomor tetap memakai format lama.
    </Alert>
  );
}

/** What a tap on an outlet does. */
interface OutletAction {
  /**
   * Drawn at the end of the row, as a sign of what the tap opens.
   */
  icon: ComponentType;
  /**
   * Gets the outlet of the tapped row, so one action object can serve many rows.
   */
  run: (outlet: OutletRow) => void;
}

/**
 * Folds the archived outlets under one row that carries their number. The action is null for who
 * may not manage outlets; the rows can then be read but not tapped.
 */
function ArchivedOutlets({ outlets, action }: { outlets: readonly OutletRow[]; action: OutletAction | null }) {
  // Must stay above the early return below: React needs the same hooks in each render, and the
  // first archived outlet would otherwise add one.
  const [isOpen, setIsOpen] = useState(false);
  // This filter is what makes the cast of archived_at to a string hold further down.
  const archived = outlets.filter(({ archived_at }) => archived_at !== null);
  if (archived.length === 0) return null;
  return (
    <RowList>
      <ListItemButton divider aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        <ListItemText primary={`Diarsipkan (${archived.length})`} />
        {isOpen ? <ExpandLess /> : <ExpandMore />}
      </ListItemButton>
      {isOpen &&
        archived.map((outlet) => (
          <OutletItem
            key={outlet.id}
            outlet={outlet}
            icon={Archive}
            facts={[
              `Diarsipkan ${formatDayMonthTime(outlet.archived_at as string)}`,
              'Riwayat & laporan tetap tersimpan',
            ]}
            action={action}
          />
        ))}
    </RowList>
  );
}

interface OutletItemProps {
  outlet: OutletRow;
  icon: ComponentType;
  /**
   * Lines under the name. Each text is also its React key, so two equal facts in one row would
   * clash.
   */
  facts: readonly string[];
  /** Null for who may only read. */
  action: OutletAction | null;
}

/**
 * Draws one row for both lists. The icon is renamed with a capital because JSX takes a lower-case
 * name for an HTML tag; action.icon needs no renaming, since a name with a dot is read as a
 * component.
 */
function OutletItem({ outlet, icon: Icon, facts, action }: OutletItemProps) {
  // Built once, so the row looks the same whether it can be tapped or not.
  const content = (
    <>
      <ListItemIcon>
        <Icon />
      </ListItemIcon>
      <Stack sx={{ flexGrow: 1, minWidth: 0, gap: 0.25, overflowWrap: 'anywhere' }}>
        <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', alignItems: 'center', columnGap: 1, rowGap: 0.5 }}>
          <Typography sx={{ fontWeight: 700 }}>{outletLabel(outlet)}</Typography>
          {outletLabels(outlet).map((label) => (
            <StatusLabel key={label} tone="secondary">
              {label}
            </StatusLabel>
          ))}
        </Stack>
        {facts.map((fact) => (
          <Typography key={fact} variant="body2">
            {fact}
          </Typography>
        ))}
      </Stack>
    </>
  );
  // Without an action the row is a plain item rather than a disabled button, so it takes no focus
  // and isn't dimmed. Both forms carry the same test id.
  return action ? (
    <ListItemButton divider data-testid={`branch-${outlet.id}`} onClick={() => action.run(outlet)} sx={{ gap: 1 }}>
      {content}
      <action.icon />
    </ListItemButton>
  ) : (
    <ListItem divider component="div" data-testid={`branch-${outlet.id}`} sx={{ gap: 1 }}>
      {content}
    </ListItem>
  );
}
