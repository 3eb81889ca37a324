/*
 * Collects the services and parts to be done, with the approval switch and deposit for those who
 * may take money. The picked lines live in the shared intake form as an array that is replaced on
 * each change and not altered in place. New lines come from a pushed screen and are appended when
 * it returns. When the kind of vehicle changes, the lines are fetched again for that kind, and the
 * identity of the array tells whether they were changed during the wait.
 */
import Add from '@mui/icons-material/Add';
import Build from '@mui/icons-material/BuildOutlined';
import Close from '@mui/icons-material/Close';
import Settings from '@mui/icons-material/SettingsOutlined';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { useEffect, useEffectEvent } from 'react';
import { scaleMilli } from '../../catalog/quantities.ts';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { MoneyField, SwitchRow } from '../../screen_pieces/fields.tsx';
import { CardList, TextAndAmount } from '../../screen_pieces/list-row.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import type { Form } from '../../screen_pieces/use-form.ts';
import { type DepositMethod, depositMethods, type IntakeForm, vehicleOnForm } from '../intake-form.ts';
import type { PickedLine } from '../picked-line.ts';
import { AddServicePartScreen } from './add-service-part-screen.tsx';
import type { IntakePartProps } from './intake-visit.tsx';
import { SideBySide } from './side-by-side.tsx';

/** What is to be done, and what the customer gives for it now. */
export function IntakeWork({ form, start, known }: IntakePartProps) {
  const { push } = useNavigator();
  // Governs the amount of a line, the approval switch and the deposit. The right below governs
  // only the button that adds lines; removing one needs neither.
  const mayTakeMoney = useMay('sales.checkout');
  const mayPick = useMay('catalog.view');
  const { lines, approveInStore } = form.values;
  // The type comes from the form and the known vehicle together, so a choice made in the vehicle
  // fields or on the picking screen reaches this hook too.
  useFittingLines(form, vehicleOnForm(form.values, known).type);
  const add = async () => {
    // Taken from the form at the moment of the tap, not from the last render.
    const { type } = vehicleOnForm(form.current(), known);
    const picked = await push<PickedLine[]>(
      <AddServicePartScreen vehicleType={type} onVehicleType={(chosen) => form.change({ type: chosen })} />,
    );
    // Appends to the lines as they are after the picking screen has closed. A type chosen there
    // can have replaced them meanwhile, and the array from the render would bring the old prices
    // back. Leaving without a pick changes nothing.
    if (picked) form.change({ lines: [...form.current().lines, ...picked] });
  };
  // Changing and removing use with and toSpliced, which return a new array and leave the old one
  // alone. The check in useFittingLines depends on that: after a change in place, a late answer
  // would overwrite it unnoticed.
  return (
    <>
      <SectionHeader title={`${mayTakeMoney ? 'Estimasi jasa' : 'Jasa'} & part (boleh nanti)`} />
      {lines.length > 0 && (
        <CardList gap={2}>
          {lines.map((line, index) => (
            <IntakeLineCard
              // With their number: a line that is removed takes its button along.
              // biome-ignore lint/suspicious/noArrayIndexKey: two lines can be alike
              key={`${lines.length} ${index}`}
              id={lineId(lines, index)}
              line={line}
              mechanics={start.mechanics}
              onChange={(changed) => form.change({ lines: lines.with(index, changed) })}
              onRemove={() => form.change({ lines: lines.toSpliced(index, 1) })}
            />
          ))}
        </CardList>
      )}
      {mayPick && (
        <Button startIcon={<Add />} data-testid="entry-add-line" onClick={add} sx={{ alignSelf: 'flex-start' }}>
          Tambah jasa / part
        </Button>
      )}
      {mayTakeMoney && lines.length > 0 && (
        <SwitchRow
          id="entry-approve"
          label="Setujui di tempat"
          hint={
            approveInStore
              ? 'Pelanggan sudah setuju sekarang — langsung bisa dikerjakan'
              : 'Estimasi dikirim dulu ke pelanggan (WA / telepon), lalu ditandai setuju / tolak per item'
          }
          checked={approveInStore}
          onChange={(isApproved) => form.change({ approveInStore: isApproved })}
        />
      )}
      {mayTakeMoney && <DepositFields form={form} />}
      <TextField label="Catatan untuk pelanggan (opsional)" multiline {...form.field('note')} />
    </>
  );
}

/** What was picked follows when the vehicle turns out to be of another kind. */
function useFittingLines(form: Form<IntakeForm>, vehicleType: string | null): void {
  const fit = useAction(async () => {
    // This array also serves as the mark of a version. If two lines are sent off and one is
    // removed before the answer comes, the form holds another array by then and the answer is
    // dropped, so the removed line does not return.
    const { lines } = form.current();
    // Gives back the very same array when there is nothing to look up, which the comparison below
    // takes as no change.
    const fitting = await fittingLines(lines, vehicleType);
    // Whoever has changed them meanwhile has seen which vehicle it is.
    if (fitting !== lines && form.current().lines === lines) form.change({ lines: fitting });
  });
  // Lets the effect call the latest run without listing it as a dependency, so that the effect
  // repeats for a new vehicle type only. It also runs when the screen first appears, which covers
  // a form that already has lines.
  const begin = useEffectEvent(fit.run);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another kind of vehicle has other prices
  useEffect(() => void begin(), [vehicleType]);
}

/** What was picked, at the prices of such a vehicle. */
export const fittingLines = async (
  lines: readonly PickedLine[],
  vehicleType: string | null,
): Promise<readonly PickedLine[]> =>
  lines.length === 0 || vehicleType === null ? lines : call.workshop.linesForVehicle(lines, vehicleType);

/** Names a line also among several of one description. */
function lineId(lines: readonly PickedLine[], index: number): string {
  // The cast holds because the index comes from mapping over these same lines.
  const { description } = (lines[index] as PickedLine).line;
  // Looks only at earlier lines, so the first of several alike keeps the plain description. For
  // Oli, Busi, Oli the names are Oli, Busi and Oli#2.
  const isRepeated = lines.slice(0, index).some(({ line }) => line.description === description);
  return isRepeated ? `${description}#${index}` : description;
}

interface IntakeLineCardProps {
  id: string;
  line: PickedLine;
  mechanics: IntakePartProps['start']['mechanics'];
  /**
   * Gets the complete changed line, which the parent puts in the same place of its array.
   */
  onChange: (line: PickedLine) => void;
  onRemove: () => void;
}

function IntakeLineCard({ id, line: picked, mechanics, onChange, onRemove }: IntakeLineCardProps) {
  // The picked entry wraps the order line itself and adds what the card needs to know about it, so
  // a change must keep that wrapper.
  const { line, isPart, price } = picked;
  const mayTakeMoney = useMay('sales.checkout');
  // A price set on the line goes before the one that came with the pick. Only a missing price
  // falls back; a price of 0 stays 0. Quantities count in thousandths, so 20000 with a quantity of
  // 1500 comes to 30000.
  const unitPrice = line.unitPrice ?? price;
  // A mechanic can be chosen for services only, and only when there are any to choose from. The
  // null option takes an assignment back.
  return (
    <Card data-testid={`entry-line-${id}`} sx={{ p: 1, pl: 1.5, display: 'flex', flexDirection: 'column', gap: 1.5 }}>
      <Stack direction="row" sx={{ gap: 1, alignItems: 'center' }}>
        {isPart ? <Settings /> : <Build />}
        <TextAndAmount
          amount={
            mayTakeMoney && (line.needsPrice ? 'Perlu harga' : formatRupiah(scaleMilli(unitPrice, line.qtyMilli)))
          }
        >
          <Typography sx={{ fontWeight: 600 }}>{line.description}</Typography>
          {line.qtyMilli !== 1000 && (
            <Typography variant="body2" color="textSecondary">
              {formatQtyMilli(line.qtyMilli)} × {formatRupiah(unitPrice)}
            </Typography>
          )}
        </TextAndAmount>
        <IconButton aria-label="Hapus" onClick={onRemove}>
          <Close />
        </IconButton>
      </Stack>
      {!isPart && mechanics.length > 0 && (
        <SelectField
          id={`entry-mechanic-${line.description}`}
          label="Mekanik"
          value={line.staffUserId}
          options={[{ id: null, name: 'Belum ditentukan' }, ...mechanics]}
          onChange={(staffUserId) => onChange({ ...picked, line: { ...line, staffUserId } })}
        />
      )}
    </Card>
  );
}

/**
 * Built once, when the module loads. Object.entries types its keys as plain strings, so the cast
 * restores the narrower type that the form expects.
 */
const methods = Object.entries(depositMethods).map(([id, name]) => ({ id: id as DepositMethod, name }));

const DepositFields = ({ form }: { form: Form<IntakeForm> }) => (
  <SideBySide>
    <MoneyField label="DP (boleh kosong)" {...form.field('deposit')} data-testid="entry-dp" />
    <SelectField label="Cara bayar DP" options={methods} {...form.choice('depositMethod')} />
  </SideBySide>
);
