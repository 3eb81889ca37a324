import Alert from '@mui/material/Alert';
import Box from '@mui/material/Box';
import Card from '@mui/material/Card';
import CardActionArea from '@mui/material/CardActionArea';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { Screen, useClose } from 'kovani_mobile_ui';
import { type ReactNode, useState } from 'react';
import { PaymentDestination } from '../../cash/screens/payment-destination.tsx';
import { useCashCheck } from '../../cash/screens/use-cash-check.tsx';
import { amountFromField, formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { MoneyField } from '../../screen_pieces/fields.tsx';
import { FormScreen } from '../../screen_pieces/form-screen.tsx';
import { StatusLabel } from '../../screen_pieces/status-labels.tsx';
import { ToggleChoice } from '../../screen_pieces/toggle-choice.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { TopupResult } from '../top-up/top-up.ts';
import type { TopupForm, TopupPreset } from '../top-up/top-up-presets.ts';
import { shiftNeededForTopup } from '../top-up/top-up-texts.ts';

/** Takes money for a customer's store credit, and closes with what became of it. */
export function TopupScreen({ customerId }: { customerId: string }) {
  const state = useRead(call.customers.loadTopupForm, customerId);
  return state ? <Topup customerId={customerId} state={state} /> : <Screen title="Top up saldo" />;
}

const methods = { CASH: 'Tunai', TRANSFER: 'Transfer', QRIS_STATIC: 'QRIS' };

function Topup({ customerId, state }: { customerId: string; state: TopupForm }) {
  const { customerName, balance, owed, presets } = state;
  const close = useClose<TopupResult>();
  // One number as long as the screen is open: a second tap finds the first one's top-up.
  const [number] = useState(() => crypto.randomUUID());
  const ensureCanTakeCash = useCashCheck(shiftNeededForTopup);
  const form = useForm(
    { productId: presets[0]?.id ?? null, amount: '', method: 'CASH' as keyof typeof methods },
    async ({ productId, amount, method }) => {
      if (method === 'CASH' && !(await ensureCanTakeCash())) return;
      close(
        await call.customers.topUpCustomerCredit({
          customerId,
          number,
          method,
          productId,
          amount: productId === null ? amountFromField(amount) : null,
        }),
      );
    },
  );
  const { values } = form;
  const chosen = presets.find(({ id }) => id === values.productId);
  const price = chosen?.price ?? amountFromField(values.amount);
  return (
    <FormScreen
      title={`Top up saldo ${customerName}`}
      form={form}
      submitLabel={price > 0 ? `Terima ${formatRupiah(price)}${owed > 0 ? ' jadi saldo' : ''}` : 'Simpan'}
      submitId="topup-save"
      maxWidth={640}
    >
      {owed > 0 && (
        <Alert severity="warning">
          Bukan untuk bayar piutang {formatRupiah(owed)}: itu dicatat pemilik atau admin di menu Piutang, sebelum laci
          dihitung.
        </Alert>
      )}
      <Typography>Saldo sekarang {formatRupiah(balance)}</Typography>
      {presets.map((preset) => (
        <AmountCard
          key={preset.id}
          id={`topup-${preset.id}`}
          selected={values.productId === preset.id}
          onClick={() => form.change({ productId: preset.id })}
        >
          <PresetText preset={preset} />
        </AmountCard>
      ))}
      <AmountCard
        id="topup-other"
        selected={values.productId === null}
        onClick={() => form.change({ productId: null })}
        more={<MoneyField label="Nominal" autoFocus {...form.field('amount')} />}
      >
        <Typography sx={{ fontWeight: 600 }}>Nominal lain</Typography>
      </AmountCard>
      <ToggleChoice id="topup-method" options={methods} {...form.choice('method')} />
      <PaymentDestination method={values.method} />
    </FormScreen>
  );
}

interface AmountCardProps {
  id: string;
  selected: boolean;
  onClick: () => void;
  /** What has to be said once it is chosen. */
  more?: ReactNode;
  children: ReactNode;
}

const AmountCard = ({ id, selected, onClick, more, children }: AmountCardProps) => (
  <Card variant="outlined" sx={selected ? chosenCard : undefined}>
    <CardActionArea data-testid={id} aria-pressed={selected} onClick={onClick} sx={{ p: 2, font: 'inherit' }}>
      {children}
    </CardActionArea>
    {selected && more && <Box sx={{ p: 2, pt: 1 }}>{more}</Box>}
  </Card>
);

const chosenCard = { borderColor: 'secondary.main', boxShadow: 'inset 0 0 0 1px var(--mui-palette-secondary-main)' };

const PresetText = ({ preset: { name, price, value } }: { preset: TopupPreset }) => (
  <Stack direction="row" sx={{ flexWrap: 'wrap', alignItems: 'center', gap: 1 }}>
    <Stack sx={{ flexGrow: 1 }}>
      <Typography sx={{ fontWeight: 600 }}>{name}</Typography>
      <Typography variant="body2" color="textSecondary">
        Bayar {formatRupiah(price)} → saldo {formatRupiah(value)}
      </Typography>
    </Stack>
    {value > price && <StatusLabel tone="success">Bonus {formatRupiah(value - price)}</StatusLabel>}
  </Stack>
);
