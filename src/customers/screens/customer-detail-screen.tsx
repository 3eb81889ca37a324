import Erase from '@mui/icons-material/DeleteOutlined';
import Edit from '@mui/icons-material/EditOutlined';
import Merge from '@mui/icons-material/MergeType';
import Menu from '@mui/icons-material/MoreVert';
import Alert from '@mui/material/Alert';
import AlertTitle from '@mui/material/AlertTitle';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import { MaxWidthContainer, Screen, useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import { call } from '../../screen_pieces/call.ts';
import { ChoiceSheet } from '../../screen_pieces/choice-sheet.tsx';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { RefusedScreen } from '../../screen_pieces/refused-screen.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import { CustomerVehicles } from '../../service_orders/screens/customer-vehicles.tsx';
import type { CustomerDetail } from '../customer-detail.ts';
import type { CustomerView } from '../customer-view.ts';
import { BalancePanel } from './balance-panel.tsx';
import { CustomerFacts } from './customer-facts.tsx';
import { CustomerFormDialog } from './customer-form-dialog.tsx';
import { CustomerPurchases } from './customer-purchases.tsx';
import { MemberCard } from './member-card.tsx';
import { MergeDialog } from './merge-dialog.tsx';

/** One customer: what they have with the store, how to reach them, and what they bought. */
export function CustomerDetailScreen({ id }: { id: string }) {
  // A merged record leads to the one that goes on.
  const [shownId, setShownId] = useState(id);
  const { answer: detail, refusal } = useReadOrRefusal(call.customers.loadCustomerDetail, shownId);
  const maySeeVehicles = useMay('services.operate');
  if (!detail) return <RefusedScreen refusal={refusal} />;
  const { customer, mainRecord, member } = detail;
  return (
    <Screen
      title={customer.name}
      actions={!mainRecord && <CustomerActions customer={customer} onMerged={setShownId} />}
    >
      <MaxWidthContainer maxWidth={840}>
        <Stack sx={{ gap: 2 }}>
          <MergeNotices detail={detail} onOpen={setShownId} />
          {!mainRecord && (
            <>
              <BalancePanel customer={customer} freeCredit={detail.freeCredit} />
              {member && <MemberCard customer={customer} member={member} />}
            </>
          )}
          <CustomerFacts detail={detail} />
          {maySeeVehicles && <CustomerVehicles customerId={shownId} />}
          <CustomerPurchases history={detail.history} />
        </Stack>
      </MaxWidthContainer>
    </Screen>
  );
}

interface CustomerActionsProps {
  customer: CustomerView;
  /** Gets the record that goes on. */
  onMerged: (mainId: string) => void;
}

function CustomerActions({ customer, onMerged }: CustomerActionsProps) {
  const { showDialog, showSheet } = useNavigator();
  const erase = useAction(call.receivables.eraseCustomer, 'Data pelanggan dihapus');
  const mayManage = useMay('customers.manage');
  const mayMerge = useMay('finance.manage');
  if (!mayManage) return null;

  const merge = async () => {
    const mainId = await showDialog<string>(<MergeDialog customer={customer} />);
    if (mainId) onMerged(mainId);
  };
  const forget = async () => {
    const isSure = await showDialog<boolean>(
      <ConfirmDialog
        title={`Hapus data ${customer.name}?`}
        text={
          'Nama diganti "Kontak (dihapus)"; nomor HP, alamat, dan catatan dihapus untuk selamanya. Transaksinya tetap ada di pembukuan.'
        }
        confirmLabel="Hapus data"
        isDangerous
        ids={{ confirm: 'customer-erase-confirm' }}
      />,
    );
    if (isSure) await erase.run(customer.id);
  };
  const openMenu = async () => {
    const chosen = await showSheet<() => Promise<void>>(
      <ChoiceSheet
        title={customer.name}
        choices={[
          { answer: merge, icon: Merge, label: 'Gabungkan dengan…', id: 'customer-merge' },
          { answer: forget, icon: Erase, label: 'Hapus data pelanggan…', id: 'customer-erase' },
        ]}
      />,
    );
    await chosen?.();
  };
  return (
    <>
      <IconButton
        aria-label="Ubah"
        data-testid="customer-edit"
        onClick={() => showDialog(<CustomerFormDialog customerId={customer.id} />)}
      >
        <Edit />
      </IconButton>
      {mayMerge && (
        <IconButton aria-label="Menu" data-testid="customer-menu" onClick={openMenu}>
          <Menu />
        </IconButton>
      )}
    </>
  );
}

interface MergeNoticesProps {
  detail: CustomerDetail;
  onOpen: (customerId: string) => void;
}

function MergeNotices({ detail: { mainRecord, autoMergedNames }, onOpen }: MergeNoticesProps) {
  if (mainRecord) {
    return (
      <Alert
        severity="warning"
        icon={<Merge />}
        data-testid="customer-merged-banner"
        action={
          <Button color="inherit" onClick={() => onOpen(mainRecord.id)}>
            Buka
          </Button>
        }
      >
        <AlertTitle>Sudah digabung ke {mainRecord.name}</AlertTitle>
        Saldo, poin, dan order terbukanya sudah pindah ke data utama.
      </Alert>
    );
  }
  if (autoMergedNames.length === 0) return null;
  return (
    <Alert severity="info" icon={<Merge />} data-testid="customer-auto-merged">
      <AlertTitle>Digabung otomatis dari {autoMergedNames.join(', ')}</AlertTitle>
      No. HP sama = orang yang sama. Saldo, poin, dan piutangnya dihitung di sini.
    </Alert>
  );
}
