import Box from '@mui/material/Box';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import { largeLetters, useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { ContactButtons } from '../../screen_pieces/contact-buttons.tsx';
import { ListScreen, ListSearch } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { PersonAvatar } from '../../screen_pieces/person-avatar.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useDetail } from '../../screen_pieces/use-detail.tsx';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { ListedCustomer } from '../customer-list.ts';
import { customerDetails } from '../customer-texts.ts';
import { CustomerDetailScreen } from './customer-detail-screen.tsx';
import { CustomerFormDialog } from './customer-form-dialog.tsx';

/** Everybody who has bought here under a name. */
export function CustomerListScreen() {
  const { showDialog } = useNavigator();
  const list = useLongSearch({ search: '' });
  const customers = useRead(call.customers.loadCustomerList, list.wanted);
  const detail = useDetail(CustomerDetailScreen, 'Pilih pelanggan di kiri');
  const mayAdd = useMay('customers.manage');
  const { search } = list.wanted;

  const addCustomer = async () => {
    const id = await showDialog<string>(<CustomerFormDialog customerId={null} prefill={search} />);
    if (id) detail.open(id);
  };
  return (
    <ListScreen
      title="Pelanggan"
      add={mayAdd && { label: 'Pelanggan baru', id: 'customer-add', onClick: addCustomer }}
      detail={detail}
    >
      <ListSearch
        id="customer-search"
        hint="Cari nama, no. HP, atau no. member"
        value={search}
        onChange={(text) => list.change({ search: text })}
      />
      <LongList
        rows={customers}
        idOf={({ id }) => id}
        search={list}
        empty={search.trim() ? `Tidak ada pelanggan "${search}".` : 'Belum ada pelanggan.'}
      >
        {(customer) => (
          <CustomerRow
            customer={customer}
            selected={customer.id === detail.openId}
            onClick={() => detail.open(customer.id)}
          />
        )}
      </LongList>
    </ListScreen>
  );
}

interface CustomerRowProps {
  customer: ListedCustomer;
  selected: boolean;
  onClick: () => void;
}

function CustomerRow({ customer, selected, onClick }: CustomerRowProps) {
  const { id, name, phone, contactsMasked } = customer;
  const isReachable = phone && !contactsMasked;
  return (
    <Box sx={{ position: 'relative', borderBottom: 1, borderColor: 'divider' }}>
      <ListItemButton
        data-testid={`customer-${id}`}
        selected={selected}
        onClick={onClick}
        // The two buttons lie over the end of the row.
        sx={{ gap: 2, ...(isReachable && { pr: 13, [largeLetters]: { pr: 2, pb: 7 } }) }}
      >
        <PersonAvatar name={name} />
        <ListItemText
          primary={name}
          secondary={customerDetails(customer)}
          slotProps={{ secondary: { sx: { overflowWrap: 'anywhere' } } }}
        />
      </ListItemButton>
      {isReachable && (
        <Stack
          sx={{
            position: 'absolute',
            top: 0,
            bottom: 0,
            right: 8,
            justifyContent: 'center',
            [largeLetters]: { justifyContent: 'end' },
          }}
        >
          <ContactButtons phone={phone} />
        </Stack>
      )}
    </Box>
  );
}
