import Close from '@mui/icons-material/Close';
import Person from '@mui/icons-material/PersonOutlined';
import PersonSearch from '@mui/icons-material/PersonSearchOutlined';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import ListItem from '@mui/material/ListItem';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useCustomerPicker } from '../../customers/screens/customer-picker.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import type { Form } from '../../screen_pieces/use-form.ts';
import type { IntakeForm } from '../intake-form.ts';
import { SideBySide } from './side-by-side.tsx';

/** Whose vehicle it is, for those who want to say so. */
export function IntakeOwner({ form }: { form: Form<IntakeForm> }) {
  const { customer } = form.values;
  const pickCustomer = useCustomerPicker();
  const mayAdd = useMay('customers.manage');
  const mayPick = useMay('customers.view');
  const pick = async () => {
    const picked = await pickCustomer();
    if (picked) form.change({ customer: { id: picked.id, name: picked.name, phone: picked.phone } });
  };
  if (!mayAdd && !mayPick) return null;
  return (
    <div>
      <Typography sx={{ fontWeight: 700, mb: 1.5 }}>Pemilik (boleh dikosongkan)</Typography>
      {customer ? (
        <ListItem
          disableGutters
          secondaryAction={
            <IconButton aria-label="Hapus" onClick={() => form.change({ customer: null })}>
              <Close />
            </IconButton>
          }
        >
          <ListItemIcon>
            <Person />
          </ListItemIcon>
          <ListItemText primary={customer.name} secondary={customer.phone} />
        </ListItem>
      ) : (
        <>
          {mayAdd && (
            <SideBySide least="12rem">
              <TextField
                label="Nama pemilik"
                {...form.field('ownerName')}
                slotProps={{ htmlInput: { autoCapitalize: 'words', 'data-testid': 'owner-name' } }}
              />
              <TextField
                label="No. HP / WA"
                type="tel"
                {...form.field('ownerPhone')}
                slotProps={{ htmlInput: { 'data-testid': 'owner-phone' } }}
              />
            </SideBySide>
          )}
          {mayPick && (
            <Button startIcon={<PersonSearch />} onClick={pick}>
              Pilih pelanggan yang sudah ada
            </Button>
          )}
        </>
      )}
    </div>
  );
}
