/*
 * Lists the accounts for bank transfers and lets the user remove or add one. Removal builds a
 * shortened list and passes it to the parent's onChange, whereas adding opens a dialog that saves
 * the extended list itself. Either way the complete list is what gets saved, since accounts have
 * no identifier beyond their position.
 */
import Add from '@mui/icons-material/Add';
import Delete from '@mui/icons-material/DeleteOutlined';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import List from '@mui/material/List';
import ListItem from '@mui/material/ListItem';
import ListItemText from '@mui/material/ListItemText';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { SectionHeader, useClose, useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { codeInput } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { type TransferAccount, transferAccountText } from '../transfer-account.ts';

interface TransferAccountsProps {
  accounts: TransferAccount[];
  /**
   * Must be given the complete list that shall remain, not the account that was removed.
   */
  onChange: (accounts: TransferAccount[]) => void;
}

/** The bank accounts that cashiers name to customers. */
export function TransferAccounts({ accounts, onChange }: TransferAccountsProps) {
  const { showDialog } = useNavigator();
  // Rows are keyed by position, so after a removal React reuses a row for the account that moves
  // up into it. The delete button is therefore keyed by the list's length: going from 3 accounts
  // to 2 replaces each button, and focus or a ripple doesn't linger on one that now belongs to
  // another account. toSpliced copies the list without the account at that index, so of two equal
  // accounts just the chosen one goes.
  return (
    <>
      <SectionHeader title="Rekening transfer di HP ini" />
      {accounts.length === 0 && (
        <Typography>Belum ada rekening. Ditampilkan ke kasir saat pembeli bayar transfer.</Typography>
      )}
      <List disablePadding>
        {accounts.map((account, index) => (
          <ListItem
            // biome-ignore lint/suspicious/noArrayIndexKey: an account is its place
            key={index}
            secondaryAction={
              <IconButton
                key={accounts.length}
                edge="end"
                aria-label="Hapus rekening"
                onClick={() => onChange(accounts.toSpliced(index, 1))}
              >
                <Delete />
              </IconButton>
            }
          >
            <ListItemText primary={transferAccountText(account)} sx={{ overflowWrap: 'anywhere' }} />
          </ListItem>
        ))}
      </List>
      <Button startIcon={<Add />} onClick={() => showDialog(<TransferAccountDialog others={accounts} />)}>
        Tambah rekening
      </Button>
    </>
  );
}

function TransferAccountDialog({ others }: { others: readonly TransferAccount[] }) {
  const close = useClose();
  // The form's field names are those of an account, so its values can be appended as they are.
  const form = useForm({ bank: '', number: '', holder: '' }, async (account) => {
    // The earlier accounts are sent along because this list replaces the stored one; the new
    // account goes last.
    await call.cash.updatePaymentSettings({ transferAccounts: [...others, account] });
    // Reached after a successful save. If the call fails, the dialog stays open with what was
    // typed.
    close();
  });
  return (
    <FormDialog form={form} title="Rekening transfer" submitLabel="Simpan">
      <TextField label="Bank" placeholder="mis. BCA" autoFocus {...form.field('bank')} />
      <TextField label="Nomor rekening" {...form.field('number')} slotProps={{ htmlInput: codeInput }} />
      <TextField label="Atas nama" {...form.field('holder')} slotProps={{ htmlInput: { autoCapitalize: 'words' } }} />
    </FormDialog>
  );
}
