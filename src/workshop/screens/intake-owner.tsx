import Close from '@mui/icons-material/Close';
import Person from '@mui/icons-material/PersonOutlined';
import PersonSearch from '@mui/icons-material/PersonSearchOutlined';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import ListItem from '@mui/material/ListItem';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import type { CustomerView } from '../../customers/customer-view.ts';
import { useCustomerPicker } from '../../customers/screens/customer-picker.tsx';
import { PhoneTaken } from '../../customers/screens/phone-taken.tsx';
import { call } from '../../screen_pieces/call.ts';
import { useMay } from '../../screen_pieces/session.tsx';
import type { Form } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { IntakeForm } from '../intake-form.ts';
import { SideBySide } from './side-by-side.tsx';

/** Whose vehicle it is, for those who want to say so. */
export function IntakeOwner({ form }: { form: Form<IntakeForm> }) {
  const { customer, ownerName, ownerPhone } = form.values;
  const pickCustomer = useCustomerPicker();
  const mayAdd = useMay('customers.manage');
  const mayPick = useMay('customers.view');
  const choose = ({ id, name, phone }: CustomerView) => form.change({ customer: { id, name, phone } });
  const pick = async () => {
    const picked = await pickCustomer();
    if (picked) choose(picked);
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
              <div>
                <TextField
                  label="Nama pemilik"
                  {...form.field('ownerName')}
                  slotProps={{ htmlInput: { autoCapitalize: 'words', 'data-testid': 'owner-name' } }}
                />
                {mayPick && ownerPhone.trim() === '' && <KnownName name={ownerName} onChosen={choose} />}
              </div>
              <TextField
                label="No. HP / WA"
                type="tel"
                {...form.field('ownerPhone')}
                slotProps={{ htmlInput: { 'data-testid': 'owner-phone' } }}
              />
            </SideBySide>
          )}
          {mayAdd && mayPick && <KnownPhone phone={ownerPhone} onChosen={choose} />}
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

/** A company that gives no number would become another customer with each of its vehicles. */
function KnownName({ name, onChosen }: { name: string; onChosen: (owner: CustomerView) => void }) {
  const owner = useRead(call.customers.findCustomerByNameAlone, name);
  return (
    owner && (
      <Button startIcon={<Person />} data-testid="owner-known" onClick={() => onChosen(owner)}>
        Pakai {owner.name} yang sudah ada
      </Button>
    )
  );
}

/** The order goes to whoever has the number, whatever name was typed. */
function KnownPhone({ phone, onChosen }: { phone: string; onChosen: (owner: CustomerView) => void }) {
  const owner = useRead(call.customers.findCustomerWithSamePhone, phone);
  if (!owner) return null;
  return (
    <Box sx={{ mt: 1 }}>
      <PhoneTaken
        owner={owner}
        consequence="Order ini dicatat atas namanya."
        action={{ label: 'Pakai pelanggan ini', run: () => onChosen(owner) }}
      />
    </Box>
  );
}
