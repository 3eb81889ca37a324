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
import { useNavigator } from 'kovani_mobile_ui';
import type { CustomerView } from '../../customers/customer-view.ts';
import { useCustomerPicker } from '../../customers/screens/customer-picker.tsx';
import { PhoneTaken } from '../../customers/screens/phone-taken.tsx';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { TextAndAmount } from '../../screen_pieces/list-row.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import type { Form } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { type IntakeForm, uncheckedName } from '../intake-form.ts';
import type { VehicleIntakeRequest } from '../vehicle-intake.ts';
import { SideBySide } from './side-by-side.tsx';

/** Lets somebody choose the owner among the known customers, of whom some may have the typed name. */
function useOwnerPicker(form: Form<IntakeForm>): (typedName?: string, known?: CustomerView) => Promise<void> {
  const pickCustomer = useCustomerPicker();
  return async (typedName, known) => {
    if (typedName) form.change({ checkedName: typedName });
    const picked = await pickCustomer(known?.name);
    if (picked) form.change({ customer: ownerOf(picked) });
  };
}

/** Asks once whether a name without a number is that of a known customer. False where nothing is to be saved yet. */
export function useOwnerCheck(form: Form<IntakeForm>): (request: VehicleIntakeRequest) => Promise<boolean> {
  const { showDialog } = useNavigator();
  const pick = useOwnerPicker(form);
  const mayPick = useMay('customers.view');
  return async (request) => {
    const name = uncheckedName(request, form.current());
    const known = mayPick && name !== '' ? await call.customers.findCustomerByNameAlone(name) : null;
    if (!known) return true;
    const looks = await showDialog<boolean>(
      <ConfirmDialog title={isItThem(known)} cancelLabel="Orang lain" confirmLabel="Lihat" />,
    );
    if (looks) await pick(name, known);
    if (looks === false) form.change({ checkedName: name });
    return looks === false;
  };
}

const isItThem = ({ name }: CustomerView): string => `${name} sudah ada. Orangnya sama?`;

const ownerOf = ({ id, name, phone }: CustomerView) => ({ id, name, phone });

/** Whose vehicle it is, for those who want to say so. */
export function IntakeOwner({ form }: { form: Form<IntakeForm> }) {
  const { customer, ownerName, ownerPhone } = form.values;
  const pick = useOwnerPicker(form);
  const mayAdd = useMay('customers.manage');
  const mayPick = useMay('customers.view');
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
                {mayPick && ownerPhone.trim() === '' && (
                  <KnownName name={ownerName} onLook={(known) => pick(ownerName, known)} />
                )}
              </div>
              <TextField
                label="No. HP / WA"
                type="tel"
                {...form.field('ownerPhone')}
                slotProps={{ htmlInput: { 'data-testid': 'owner-phone' } }}
              />
            </SideBySide>
          )}
          {mayAdd && mayPick && (
            <KnownPhone phone={ownerPhone} onChosen={(owner) => form.change({ customer: ownerOf(owner) })} />
          )}
          {mayPick && (
            <Button startIcon={<PersonSearch />} onClick={() => pick()}>
              Pilih pelanggan yang sudah ada
            </Button>
          )}
        </>
      )}
    </div>
  );
}

/** Who gives no number would become another customer with each visit, without their balance. */
function KnownName({ name, onLook }: { name: string; onLook: (known: CustomerView) => void }) {
  const owner = useRead(call.customers.findCustomerByNameAlone, name);
  return (
    owner && (
      <TextAndAmount
        amount={
          <Button data-testid="owner-known" onClick={() => onLook(owner)}>
            Lihat
          </Button>
        }
      >
        {isItThem(owner)}
      </TextAndAmount>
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
