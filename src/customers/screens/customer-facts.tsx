import Debt from '@mui/icons-material/AccountBalanceWalletOutlined';
import Cake from '@mui/icons-material/CakeOutlined';
import Mail from '@mui/icons-material/EmailOutlined';
import Address from '@mui/icons-material/HomeOutlined';
import Notes from '@mui/icons-material/NotesOutlined';
import Phone from '@mui/icons-material/PhoneOutlined';
import Box from '@mui/material/Box';
import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import { AmountRow, useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { ReceivablesScreen } from '../../receivables/screens/receivables-screen.tsx';
import { ContactButtons } from '../../screen_pieces/contact-buttons.tsx';
import { IconRow } from '../../screen_pieces/icon-row.tsx';
import { ListRow, RowList } from '../../screen_pieces/list-row.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import type { CreditLimitStatus } from '../credit-limit.ts';
import type { CustomerDetail } from '../customer-detail.ts';
import { birthDateText } from '../customer-texts.ts';
import type { CustomerView } from '../customer-view.ts';

/** How to reach a customer, and what was agreed with them. */
export function CustomerFacts({ detail }: { detail: CustomerDetail }) {
  const { customer, code, customer_group, offersPriceGroup, creditLimit, keepsDebts } = detail;
  const { phone, address, email, birthDate, birthDateHidden, notes, contactsMasked } = customer;
  return (
    <Card sx={{ pt: 1.5, pb: 1 }}>
      <Stack sx={{ gap: 1, mb: 1, px: 2 }}>
        {phone && (
          <IconRow icon={<Phone />} actions={!contactsMasked && <ContactButtons phone={phone} />}>
            {phone}
          </IconRow>
        )}
        {address && <IconRow icon={<Address />}>{address}</IconRow>}
        {email && <IconRow icon={<Mail />}>{email}</IconRow>}
        {(birthDate || birthDateHidden) && (
          <IconRow icon={<Cake />} id="customer-birth-date">
            {birthDate ? birthDateText(birthDate) : '•••'}
          </IconRow>
        )}
        {notes && <IconRow icon={<Notes />}>{notes}</IconRow>}
      </Stack>
      <Box sx={{ px: 2 }}>
        <AmountRow label="Kode" value={code ?? '-'} />
        {offersPriceGroup && <AmountRow label="Grup harga" value={customer_group ?? 'Umum'} />}
        <AmountRow
          label="Limit piutang"
          value={creditLimit.unlimited ? 'Tanpa batas' : formatRupiah(creditLimit.limit)}
        />
      </Box>
      {keepsDebts && <OpenDebts customer={customer} status={creditLimit} />}
    </Card>
  );
}

function OpenDebts({ customer, status }: { customer: CustomerView; status: CreditLimitStatus }) {
  const { outstanding, available, overLimit } = status;
  const { push } = useNavigator();
  const maySee = useMay('finance.view');
  const limit = overLimit ? 'Melebihi limit piutang' : available !== null && `Sisa limit ${formatRupiah(available)}`;
  return (
    <RowList>
      <ListRow
        icon={<Debt />}
        title="Piutang belum lunas"
        details={[limit, outstanding > 0 && !maySee && 'Pembayaran dicatat pemilik atau admin, sebelum laci dihitung']
          .filter(Boolean)
          .join(' · ')}
        alert={overLimit && limit}
        amount={
          <Box component="span" sx={{ color: outstanding > 0 ? 'owed.main' : undefined }}>
            {formatRupiah(outstanding)}
          </Box>
        }
        disabled={!maySee}
        data-testid="customer-receivables"
        onClick={() => push(<ReceivablesScreen branch={null} customer={customer} />)}
        sx={{ '&.Mui-disabled': { opacity: 1 } }}
      />
    </RowList>
  );
}
