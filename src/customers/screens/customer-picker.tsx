import Close from '@mui/icons-material/Close';
import PersonAdd from '@mui/icons-material/PersonAddOutlined';
import Person from '@mui/icons-material/PersonOutlined';
import Box from '@mui/material/Box';
import DialogTitle from '@mui/material/DialogTitle';
import IconButton from '@mui/material/IconButton';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import { Screen, useClose, useNavigator, useWindowSize } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { SearchField } from '../../screen_pieces/search-field.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { ListedCustomer } from '../customer-list.ts';
import { customerDetails } from '../customer-texts.ts';
import type { CustomerView } from '../customer-view.ts';
import { CustomerQuickForm } from './customer-quick-form.tsx';

const title = 'Pilih pelanggan';

/**
 * Asks who the customer is, of those with such a name where one is known; gives the one that was chosen or added. On a tablet
 * the sale stays in sight behind it.
 */
export function useCustomerPicker(): (name?: string) => Promise<CustomerView | undefined> {
  const { push, showDialog } = useNavigator();
  const { width } = useWindowSize();
  return (name = '') =>
    width >= 600 ? showDialog(<CustomerPickerDialog name={name} />) : push(<CustomerPickerPage name={name} />);
}

const CustomerPickerPage = ({ name }: { name: string }) => (
  <Screen title={title} fixed>
    <CustomerChoice name={name} />
  </Screen>
);

function CustomerPickerDialog({ name }: { name: string }) {
  const close = useClose();
  return (
    <>
      <Stack direction="row" sx={{ alignItems: 'center', pr: 1 }}>
        <DialogTitle sx={{ flexGrow: 1 }}>{title}</DialogTitle>
        <IconButton aria-label="Tutup" onClick={() => close()}>
          <Close />
        </IconButton>
      </Stack>
      {/* The height is fixed, so that nothing moves while someone types. */}
      <Box sx={{ height: 640, minHeight: 0 }}>
        <CustomerChoice name={name} />
      </Box>
    </>
  );
}

function CustomerChoice({ name }: { name: string }) {
  const close = useClose<CustomerView>();
  const { showDialog } = useNavigator();
  const { height } = useWindowSize();
  const list = useLongSearch({ search: name });
  const customers = useRead(call.customers.loadCustomerList, list.wanted);
  const mayAddCustomer = useMay('customers.manage');
  const { search } = list.wanted;

  const addCustomer = async () => {
    const added = await showDialog<CustomerView>(<CustomerQuickForm prefill={search} />);
    if (added) close(added);
  };

  return (
    <Stack sx={{ height: '100%', maxWidth: 760, mx: 'auto', overflowY: 'auto', containerType: 'size' }}>
      <Box sx={{ p: 2 }}>
        <SearchField
          id="customer-search"
          hint="Cari nama atau no. HP"
          // On a phone held sideways the keyboard would leave nothing of the list. Who knows the name wants to see who has it.
          autoFocus={height >= 500 && name === ''}
          value={search}
          onChange={(text) => list.change({ search: text })}
        />
      </Box>
      {mayAddCustomer && (
        <ListItemButton divider onClick={addCustomer} sx={{ flexGrow: 0, flexShrink: 0, minHeight: 72 }}>
          <ListItemIcon>
            <PersonAdd color="secondary" />
          </ListItemIcon>
          <ListItemText primary="Tambah pelanggan baru" secondary={search && `"${search}"`} />
        </ListItemButton>
      )}
      <Box
        sx={{
          flexGrow: 1,
          minHeight: 0,
          overflowY: 'auto',
          // Where little height is left, all of it scrolls together.
          '@container (max-height: 359px)': { flexShrink: 0, overflowY: 'visible' },
        }}
      >
        <LongList
          rows={customers}
          idOf={({ id }) => id}
          search={list}
          empty={search.trim() ? 'Pelanggan tidak ditemukan.' : 'Belum ada pelanggan.'}
        >
          {(customer) => <CustomerTile customer={customer} onClick={() => close(customer)} />}
        </LongList>
      </Box>
    </Stack>
  );
}

function CustomerTile({ customer, onClick }: { customer: ListedCustomer; onClick: () => void }) {
  return (
    <ListItemButton onClick={onClick}>
      <ListItemIcon>
        <Person />
      </ListItemIcon>
      <ListItemText primary={customer.name} secondary={customerDetails(customer)} />
    </ListItemButton>
  );
}
