import Inactive from '@mui/icons-material/Block';
import Edit from '@mui/icons-material/EditOutlined';
import Mail from '@mui/icons-material/EmailOutlined';
import Address from '@mui/icons-material/HomeOutlined';
import More from '@mui/icons-material/MoreVert';
import GoodsIn from '@mui/icons-material/MoveToInboxOutlined';
import Notes from '@mui/icons-material/NotesOutlined';
import Person from '@mui/icons-material/PersonOutlined';
import Phone from '@mui/icons-material/PhoneOutlined';
import Alert from '@mui/material/Alert';
import AlertTitle from '@mui/material/AlertTitle';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import { AmountRow, MaxWidthContainer, Screen, useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import type { Row } from '../../core/schema/contract.ts';
import { call } from '../../screen_pieces/call.ts';
import { ContactButtons } from '../../screen_pieces/contact-buttons.tsx';
import { IconRow } from '../../screen_pieces/icon-row.tsx';
import { RefusedScreen } from '../../screen_pieces/refused-screen.tsx';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import type { SupplierDetail } from '../supplier-detail.ts';
import { GoodsReceiptFormScreen } from './goods-receipt-form-screen.tsx';
import { SupplierDialog } from './supplier-dialog.tsx';
import { SupplierHistory } from './supplier-history.tsx';
import { useSupplierMenu } from './use-supplier-menu.tsx';

/** One supplier: how to reach them, what they bring, and what they are still owed. */
export function SupplierPanel({ id }: { id: string }) {
  const { answer: detail, refusal } = useReadOrRefusal(call.purchasing.loadSupplierDetail, id);
  const { push, showDialog } = useNavigator();
  const openMenu = useSupplierMenu();
  if (!detail) return <RefusedScreen refusal={refusal} />;
  const { supplier, mayManage } = detail;
  return (
    <Screen
      title={supplier.name}
      actions={
        mayManage && (
          <>
            <IconButton
              aria-label="Ubah"
              data-testid="supplier-edit"
              onClick={() => showDialog(<SupplierDialog supplier={supplier} />)}
            >
              <Edit />
            </IconButton>
            <IconButton aria-label="Menu" data-testid="supplier-menu" onClick={() => openMenu(detail)}>
              <More />
            </IconButton>
          </>
        )
      }
    >
      <MaxWidthContainer maxWidth={840}>
        {supplier.active !== 1 && (
          <Alert severity="warning" icon={<Inactive />} sx={{ mb: 2 }}>
            <AlertTitle>Supplier nonaktif</AlertTitle>
            Tidak muncul saat memilih supplier untuk barang masuk. Riwayat tetap ada.
          </Alert>
        )}
        <Card sx={{ px: 2, py: 1.5 }}>
          <ContactRows supplier={supplier} />
          <Figures detail={detail} />
        </Card>
        {mayManage && supplier.active === 1 && (
          <Button
            variant="contained"
            fullWidth
            startIcon={<GoodsIn />}
            data-testid="supplier-new-receipt"
            onClick={() => push(<GoodsReceiptFormScreen supplierId={id} />)}
            sx={{ mt: 2 }}
          >
            Barang masuk dari supplier ini
          </Button>
        )}
        <SupplierHistory detail={detail} />
      </MaxWidthContainer>
    </Screen>
  );
}

function ContactRows({ supplier }: { supplier: Row<'suppliers'> }) {
  const { contact_name, phone, email, address, notes } = supplier;
  return (
    <Stack sx={{ gap: 1, mb: 1 }}>
      {contact_name && <IconRow icon={<Person />}>{contact_name}</IconRow>}
      {phone && (
        <IconRow icon={<Phone />} actions={<ContactButtons phone={phone} />}>
          {phone}
        </IconRow>
      )}
      {email && <IconRow icon={<Mail />}>{email}</IconRow>}
      {address && <IconRow icon={<Address />}>{address}</IconRow>}
      {notes && <IconRow icon={<Notes />}>{notes}</IconRow>}
    </Stack>
  );
}

function Figures({ detail: { supplier, totalPurchases, payableBalance } }: { detail: SupplierDetail }) {
  const days = supplier.payment_term_days;
  return (
    <>
      <AmountRow label="Kode" value={supplier.code ?? '-'} />
      <AmountRow label="Tempo bayar" value={days > 0 ? `${days} hari` : 'Tidak ada (bayar saat barang datang)'} />
      <AmountRow label="Total pembelian" value={formatRupiah(totalPurchases)} strong />
      <AmountRow
        label="Sisa utang"
        value={formatRupiah(payableBalance)}
        color={payableBalance > 0 ? 'owed.main' : undefined}
      />
    </>
  );
}
