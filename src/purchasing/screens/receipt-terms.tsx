import Event from '@mui/icons-material/EventOutlined';
import Cash from '@mui/icons-material/PaymentsOutlined';
import Later from '@mui/icons-material/ScheduleOutlined';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { SectionHeader } from 'kovani_mobile_ui';
import { WhoseDrawer } from '../../cash/screens/whose-drawer.tsx';
import { ymdText } from '../../core/dates.ts';
import { formatLongDate } from '../../core/due-dates.ts';
import { amountFromField, formatRupiah } from '../../core/formats.ts';
import { percentTextToBps } from '../../core/percent-text.ts';
import { useDatePicker } from '../../screen_pieces/date-picker.tsx';
import { DecimalField, MoneyField, SwitchRow } from '../../screen_pieces/fields.tsx';
import { ToggleChoice } from '../../screen_pieces/toggle-choice.tsx';
import type { Form } from '../../screen_pieces/use-form.ts';
import { dueDateOf, type GoodsReceiptForm } from '../goods-receipt-form.ts';
import type { GoodsReceiptStart } from '../goods-receipt-start.ts';
import { PaidFromField } from './paid-from-field.tsx';

type ReceiptForm = Form<GoodsReceiptForm>;

/** What the supplier's invoice says besides goods and prices. */
export function ReceiptInvoice({ form }: { form: ReceiptForm }) {
  const { taxMode, taxRate } = form.values;
  const isRate = percentTextToBps(taxRate) !== null;
  const taxHint =
    taxMode === 'EXCLUSIVE'
      ? 'PPN ditambahkan di atas harga barang'
      : 'Harga barang sudah termasuk PPN; modal dihitung tanpa PPN';
  return (
    <section>
      <SectionHeader title="Biaya & nota" />
      <Stack sx={{ gap: 2, pt: 1 }}>
        <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(auto-fit, minmax(min(100%, 9rem), 1fr))', gap: 2 }}>
          <MoneyField label="Diskon dari supplier" data-testid="gr-discount" {...form.field('discount')} />
          <MoneyField label="Ongkir / biaya lain" data-testid="gr-extra" {...form.field('extraCost')} />
        </Box>
        <Typography variant="body2" color="textSecondary">
          Diskon dan ongkir dibagi ke tiap barang menurut nilainya, jadi modal (HPP) ikut menyesuaikan.
        </Typography>
        <div>
          <Typography variant="body2" color="textSecondary" sx={{ mb: 0.5 }}>
            PPN
          </Typography>
          <ToggleChoice
            id="gr-tax"
            options={{ NONE: 'Tanpa PPN', EXCLUSIVE: 'Ditambahkan', INCLUSIVE: 'Sudah termasuk' }}
            {...form.choice('taxMode')}
          />
        </div>
        {taxMode !== 'NONE' && (
          <DecimalField
            label="Tarif PPN"
            unit="%"
            data-testid="gr-tax-rate"
            {...form.field('taxRate')}
            error={!isRate}
            helperText={isRate ? taxHint : 'Isi 0–100'}
          />
        )}
        <TextField
          label="No. nota / faktur supplier (opsional)"
          {...form.field('supplierInvoiceNo')}
          slotProps={{ htmlInput: { 'data-testid': 'gr-invoice', autoComplete: 'off' } }}
        />
        <TextField
          label="Catatan (opsional)"
          {...form.field('note')}
          slotProps={{ htmlInput: { 'data-testid': 'gr-note', autoComplete: 'off' } }}
        />
      </Stack>
    </section>
  );
}

interface ReceiptPaymentProps {
  form: ReceiptForm;
  start: GoodsReceiptStart;
  total: number;
}

/** How the supplier gets the money. */
export function ReceiptPayment({ form, start: { accounts, mayPayPartNow }, total }: ReceiptPaymentProps) {
  const { paymentType, paysPartNow, accountId } = form.values;
  const paidNow = amountFromField(form.values.paidNow);
  const paidNowHint = total < paidNow ? 'Melebihi total' : `Sisa utang ${formatRupiah(total - paidNow)}`;
  // Also by a tap on what stands there already.
  const setByHand = () => form.change({ paymentSetByHand: true });
  const paidFrom = (id: string, paid: number) => (
    <>
      <PaidFromField id={id} accounts={accounts} {...form.choice('accountId')} />
      {accountId && <WhoseDrawer accountId={accountId} taken={paid} {...form.choice('drawerId')} />}
    </>
  );
  return (
    <section>
      <SectionHeader title="Pembayaran" />
      <Stack sx={{ gap: 2 }} onClick={setByHand} onChange={setByHand}>
        <ToggleChoice
          id="gr-pay"
          options={{
            CASH: (
              <>
                <Cash /> Lunas
              </>
            ),
            CREDIT: (
              <>
                <Later /> Utang (tempo)
              </>
            ),
          }}
          {...form.choice('paymentType')}
        />
        {paymentType === 'CASH' && accounts.length > 0 && paidFrom('gr-account', total)}
        {paymentType === 'CASH' && accounts.length === 0 && (
          <Typography variant="body2" color="error">
            Belum ada akun kas/bank aktif. Tambahkan di menu Keuangan, atau catat sebagai utang.
          </Typography>
        )}
        {paymentType === 'CREDIT' && (
          <>
            <DueDate form={form} />
            {mayPayPartNow && (
              <SwitchRow
                id="gr-paid-now-switch"
                label="Bayar sebagian sekarang"
                hint="Uang muka; sisanya jadi utang"
                checked={paysPartNow}
                onChange={(isOn) => form.change({ paysPartNow: isOn })}
              />
            )}
            {mayPayPartNow && paysPartNow && (
              <>
                <MoneyField
                  label="Dibayar sekarang"
                  data-testid="gr-paid-now"
                  {...form.field('paidNow', paidNow > 0 ? paidNowHint : undefined)}
                />
                {accounts.length > 0 && paidFrom('gr-paid-account', paidNow)}
              </>
            )}
          </>
        )}
      </Stack>
    </section>
  );
}

function DueDate({ form }: { form: ReceiptForm }) {
  const { pickDate } = useDatePicker();
  const { dueDate: chosen, supplier } = form.values;
  const dueDate = dueDateOf(form.values);
  const pickDueDate = async () => {
    const today = new Date();
    const day = await pickDate({
      title: 'Jatuh tempo utang',
      initial: dueDate ?? ymdText(today),
      first: `${today.getFullYear() - 1}-01-01`,
      last: `${today.getFullYear() + 2}-01-01`,
    });
    if (day) form.change({ dueDate: day });
  };
  const origin = supplier ? `Tempo supplier ${supplier.paymentTermDays} hari` : 'Mengikuti tempo supplier';
  return (
    <Stack direction="row" data-testid="gr-due" sx={{ gap: 1.5, alignItems: 'center' }}>
      <Event />
      <Box sx={{ flexGrow: 1 }}>
        <Typography>
          {dueDate ? `Jatuh tempo ${formatLongDate(dueDate)}` : 'Jatuh tempo: pilih supplier dulu'}
        </Typography>
        <Typography variant="body2" color="textSecondary">
          {chosen ? 'Diubah manual' : origin}
        </Typography>
      </Box>
      <Button onClick={pickDueDate}>Ubah</Button>
    </Stack>
  );
}
