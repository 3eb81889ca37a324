import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import CardContent from '@mui/material/CardContent';
import List from '@mui/material/List';
import ListItem from '@mui/material/ListItem';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { AmountRow, MaxWidthContainer, Screen, SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import { formatRupiah } from '../../core/formats.ts';
import { sumOf } from '../../core/sum-of.ts';
import { call } from '../../screen_pieces/call.ts';
import { OneLine } from '../../screen_pieces/one-line.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import { BranchFilter } from '../../store/screens/branch-filter.tsx';
import type { CourierCash, DrawerNow, OutletCash } from '../outlet-cash.ts';
import { AmountDialog } from './amount-dialog.tsx';
import { TransferDialog, type TransferDialogProps } from './transfer-dialog.tsx';

const title = 'Kas & setoran';

/** Where the store's cash lies, and its way from the couriers to the drawer and on to the company. */
export function OutletCashScreen({ branch: firstBranch }: { branch: string | null }) {
  const [branch, setBranch] = useState(firstBranch);
  const page = useRead(call.finance.loadOutletCash, branch);
  const filter = <BranchFilter value={branch} onChange={setBranch} />;
  if (!page) return <Screen title={title} actions={filter} />;
  const { here, hasShifts, accounts, drawerAccountId, outlets } = page;
  return (
    <Screen
      title={title}
      actions={filter}
      footer={
        (here || accounts) && (
          <MaxWidthContainer>
            <Stack direction="row" useFlexGap sx={{ gap: 1, flexWrap: 'wrap', '& > *': { flex: '1 1 12rem' } }}>
              {accounts && <TransferButton accounts={accounts} drawerAccountId={drawerAccountId} />}
              {here && <DepositButton drawer={here.drawer} mayTransfer={accounts !== null} />}
            </Stack>
          </MaxWidthContainer>
        )
      }
    >
      <MaxWidthContainer>
        {here ? (
          outlets.map((outlet) => (
            <CashHere key={outlet.id} outlet={outlet} drawer={here.drawer} hasShifts={hasShifts} />
          ))
        ) : (
          <CashOfOutlets outlets={outlets} hasShifts={hasShifts} />
        )}
        {accounts && (
          <>
            <SectionHeader title="Saldo akun" />
            <Card sx={{ px: 2, py: 1 }}>
              {accounts.map(({ id, name, balance }) => (
                <AmountRow key={id} label={name} value={formatRupiah(balance)} />
              ))}
            </Card>
            <Typography variant="body2" color="textSecondary" sx={{ mt: 1 }}>
              Rekening dihitung dari 0 sejak memakai aplikasi, jadi bisa berbeda dari saldo di bank.
            </Typography>
          </>
        )}
      </MaxWidthContainer>
    </Screen>
  );
}

function TransferButton(props: TransferDialogProps) {
  const { showDialog } = useNavigator();
  return (
    <Button variant="outlined" onClick={() => showDialog(<TransferDialog {...props} />)}>
      Transfer antar akun
    </Button>
  );
}

function DepositButton({ drawer, mayTransfer }: { drawer: DrawerNow | null; mayTransfer: boolean }) {
  const { showDialog } = useNavigator();
  const label = 'Setor ke kas perusahaan';
  const deposit = (
    <AmountDialog
      title={label}
      submitLabel="Setor"
      notHere={mayTransfer && 'Ke bank? Pakai Transfer antar akun.'}
      hint={drawer ? mostText(drawer.expectedCash) : 'Langsung tercatat di kas perusahaan'}
      isTaken
      asksTime={mayTransfer}
      save={call.finance.depositToCompanyCash}
      savedText={(amount) => `Setoran ${amount} tercatat`}
    />
  );
  return (
    <Button variant="contained" onClick={() => showDialog(deposit)}>
      {label}
    </Button>
  );
}

const mostText = (amount: number): string => `Maksimal ${formatRupiah(amount)}`;

const outletTitle = (name: string | null): string => (name === null ? 'Kas cabang' : `Kas cabang · ${name}`);
const balanceLabel = (hasShifts: boolean): string => `Saldo kas cabang${hasShifts ? ' (semua shift)' : ''}`;

interface CashHereProps {
  outlet: OutletCash;
  drawer: DrawerNow | null;
  hasShifts: boolean;
}

function CashHere({ outlet: { name, cash, couriers }, drawer, hasShifts }: CashHereProps) {
  return (
    <>
      <Card>
        <CardContent>
          <Typography component="h2" sx={{ fontWeight: 600, mb: 1 }}>
            {outletTitle(name)}
          </Typography>
          <Typography variant="body2">{balanceLabel(hasShifts)}</Typography>
          <OneLine text={formatRupiah(cash)} size={34} />
          {drawer && (
            <AmountRow
              label={drawer.isOwnShift ? 'Uang di laci shift Anda' : 'Uang di laci'}
              value={formatRupiah(drawer.expectedCash)}
            />
          )}
          <Typography variant="body2" color="textSecondary" sx={{ mt: 1 }}>
            Saldo kas cabang = saldo awal akun + semua uang tunai masuk − keluar.
            {hasShifts && ' Modal awal shift tidak ikut dihitung.'}
          </Typography>
        </CardContent>
      </Card>
      <SectionHeader title="Setoran kurir" />
      {couriers.length === 0 && (
        <Typography color="textSecondary">Tidak ada uang tagihan yang dibawa kurir.</Typography>
      )}
      <List disablePadding>
        {couriers.map((courier) => (
          <CourierRow key={courier.courierUserId} courier={courier} />
        ))}
      </List>
    </>
  );
}

function CourierRow({ courier: { courierUserId, name, amount } }: { courier: CourierCash }) {
  const { showDialog } = useNavigator();
  const receipt = (
    <AmountDialog
      title={`Terima setoran ${name}`}
      submitLabel="Terima"
      initialAmount={amount}
      hint={mostText(amount)}
      isTaken={false}
      save={(received, note, drawerId) => call.finance.receiveCourierDeposit(courierUserId, received, note, drawerId)}
      savedText={(received) => `Setoran kurir ${received} diterima`}
    />
  );
  return (
    <ListItem divider>
      <ListItemText primary={name} secondary={`Membawa ${formatRupiah(amount)}`} />
      <Button onClick={() => showDialog(receipt)}>Terima</Button>
    </ListItem>
  );
}

/** Looked at from elsewhere: money is handed over at the outlet itself. */
function CashOfOutlets({ outlets, hasShifts }: { outlets: readonly OutletCash[]; hasShifts: boolean }) {
  const carried = outlets.flatMap(({ couriers }) => couriers.map(({ amount }) => amount));
  return (
    <Stack sx={{ gap: 2 }}>
      {outlets.length >= 2 && (
        <Card>
          <CardContent>
            <Typography component="h2">Total kas cabang ({outlets.length} cabang)</Typography>
            <OneLine text={formatRupiah(sumOf(outlets.map(({ cash }) => cash)))} size={34} />
            {carried.length > 0 && <AmountRow label="Dibawa kurir" value={formatRupiah(sumOf(carried))} />}
          </CardContent>
        </Card>
      )}
      {outlets.map(({ id, name, cash, couriers }) => (
        <Card key={id}>
          <CardContent>
            <Typography component="h2" sx={{ fontWeight: 600 }}>
              {outletTitle(name)}
            </Typography>
            <AmountRow strong label={balanceLabel(hasShifts)} value={formatRupiah(cash)} />
            {couriers.map((courier) => (
              <AmountRow
                key={courier.courierUserId}
                label={`Dibawa kurir ${courier.name}`}
                value={formatRupiah(courier.amount)}
              />
            ))}
          </CardContent>
        </Card>
      ))}
      <Typography color="textSecondary">
        Setoran ke kas perusahaan dan terima setoran kurir dilakukan di HP cabang masing-masing.
      </Typography>
    </Stack>
  );
}
