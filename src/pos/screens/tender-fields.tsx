/*
 * Edits the list of tenders with which one customer pays: method, amount, and whether money that
 * isn't cash has arrived. It keeps no state of its own; each change goes to the owner as a part of
 * the entry and comes back through the props. The last tender has a special part: left empty, it
 * stands for what the earlier ones leave over, unless the rest may stay open. Hints and quick cash
 * amounts therefore belong to that one alone.
 */
import Add from '@mui/icons-material/Add';
import Close from '@mui/icons-material/Close';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { type PaymentMethod, paymentMethodLabel } from '../../cash/payment-methods.ts';
import { PaymentDestination } from '../../cash/screens/payment-destination.tsx';
import { amountFieldText, amountFromField, formatRupiah } from '../../core/formats.ts';
import { sumOf } from '../../core/sum-of.ts';
import { MoneyField, SwitchRow } from '../../screen_pieces/fields.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import type { PaymentEntry, PaymentTender } from '../tender-entry.ts';
import { QuickCash } from './quick-cash.tsx';

/**
 * At this number the button for another tender goes away.
 */
const mostTenders = 3;

/** The stable keys; all but the last go on with the place of the tender. */
interface TenderKeys {
  /**
   * Without this key or the next one, the element gets no id at all. With "tender-amount-" the
   * first amount field becomes "tender-amount-0".
   */
  tender?: string;
  method?: string;
  amount: string;
  add: string;
}

interface TenderFieldsProps {
  keys: TenderKeys;
  entry: PaymentEntry;
  methods: readonly PaymentMethod[];
  /**
   * What all tenders must cover together, not what is left for one of them.
   */
  due: number;
  /** An empty field then pays nothing. */
  isRestOpen: boolean;
  addLabel: string;
  onChange: (part: Partial<PaymentEntry>) => void;
}

/** The ways in which one customer pays. */
export function TenderFields({ keys, entry, methods, due, isRestOpen, addLabel, onChange }: TenderFieldsProps) {
  const { tenders, received } = entry;
  const last = tenders.length - 1;
  // Copies the list and the one tender that changes; the others stay the same objects. The index
  // is the tender's only identity.
  const change = (index: number, part: Partial<PaymentTender>) =>
    onChange({ tenders: tenders.map((tender, at) => (at === index ? { ...tender, ...part } : tender)) });
  const addTender = () => {
    // Offers something other than the last method: after CASH, with CASH and TRANSFER on offer, it
    // is TRANSFER. With a single method it falls back to that one, and with none nothing is added.
    const method = methods.find((offered) => offered !== tenders[last]?.method) ?? methods[0];
    // The amount starts empty, so the new last tender takes over the rest at once.
    if (method) onChange({ tenders: [...tenders, { method, amount: '' }] });
  };
  // Leaves out the last amount, even if one is typed. Of 100.000 due with 60.000 in the first
  // tender, 40.000 is left for the second. Never below zero, when the earlier ones already cover
  // more. With one tender it is all that is due.
  const rest = Math.max(0, due - sumOf(tenders.slice(0, last).map(({ amount }) => amountFromField(amount))));

  // Tenders are keyed by place, so after a removal the next one moves into the same elements. The
  // remove button has the count as its key and is built anew, so that its focus doesn't pass to
  // the tender that moved up.
  return (
    <>
      {tenders.map(({ method, amount }, index) => (
        <Stack
          // biome-ignore lint/suspicious/noArrayIndexKey: a tender is its place
          key={index}
          data-testid={keys.tender && keys.tender + index}
          sx={{ gap: 1.5, py: 1 }}
        >
          <Stack direction="row" sx={{ gap: 1, alignItems: 'center' }}>
            <SelectField
              id={keys.method && keys.method + index}
              label={tenders.length === 1 ? 'Cara bayar' : `Cara bayar ${index + 1}`}
              value={method}
              options={methods.map((id) => ({ id, name: paymentMethodLabel(id) }))}
              // Only notes come to more than is due: they say nothing about a transfer. Nor does a 0: it pays the rest.
              onChange={(chosen) => {
                const typed = amountFromField(amount);
                // With 85.000 due, a typed 100.000 is cleared on a change of method, while 50.000
                // stays. When the condition is false, the spread adds nothing and the amount is
                // kept.
                change(index, { method: chosen, ...((typed === 0 || typed > due) && { amount: '' }) });
              }}
            />
            {tenders.length > 1 && (
              <IconButton
                key={tenders.length}
                aria-label="Hapus cara bayar"
                onClick={() => onChange({ tenders: tenders.toSpliced(index, 1) })}
              >
                <Close />
              </IconButton>
            )}
          </Stack>
          <MoneyField
            label={method === 'CASH' ? 'Uang diterima' : 'Nominal'}
            helperText={index === last && !isRestOpen ? restHint(method, rest) : undefined}
            autoFocus={index === 0}
            value={amount}
            onChange={(event) => change(index, { amount: event.target.value })}
            data-testid={keys.amount + index}
          />
          <PaymentDestination method={method} />
          {index === last && !isRestOpen && arrivesUnseen(method) && amount === '' && rest > 0 && (
            <Typography variant="body2">
              Nominal {formatRupiah(rest)} — pastikan uang sudah masuk (cek mutasi rekening / notifikasi QRIS).
            </Typography>
          )}
          {index === last && method === 'CASH' && (
            <QuickCash due={rest} onChosen={(chosen) => change(index, { amount: amountFieldText(chosen) })} />
          )}
        </Stack>
      ))}
      {methods.length > 1 && tenders.length < mostTenders && (
        <Button data-testid={keys.add} startIcon={<Add />} onClick={addTender} sx={{ textAlign: 'left' }}>
          {addLabel}
        </Button>
      )}
      {tenders.some(({ method }) => method !== 'CASH') && (
        <SwitchRow
          label="Transfer / QRIS sudah diterima"
          hint={'Tidak dicentang = masuk daftar "perlu dicek"'}
          checked={received}
          onChange={(isReceived) => onChange({ received: isReceived })}
        />
      )}
    </>
  );
}

/** No device at the till says that such money has come. */
const arrivesUnseen = (method: PaymentMethod): boolean => method === 'TRANSFER' || method === 'QRIS_STATIC';

/**
 * Transfer and QRIS leave out the amount here, because the line below the field already names it
 * while the field is empty.
 */
const restHint = (method: PaymentMethod, rest: number): string =>
  arrivesUnseen(method) ? 'Kosong = sisa tagihan' : `Kosong = sisa tagihan (${formatRupiah(rest)})`;
