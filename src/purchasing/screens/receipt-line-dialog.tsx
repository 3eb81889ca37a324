import Add from '@mui/icons-material/Add';
import Remove from '@mui/icons-material/Remove';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { parseQtyMilli, scaleMilli } from '../../catalog/quantities.ts';
import {
  amountFieldText,
  amountFromField,
  formatQtyMilli,
  formatQtyWithUnit,
  formatRupiah,
  roundHalfAwayFromZero,
} from '../../core/formats.ts';
import { DecimalField, MoneyField } from '../../screen_pieces/fields.tsx';
import { ChipRow, ChoiceChip } from '../../screen_pieces/filters.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { isBrokenDelivery, unitCostInBase } from '../goods-receipt-costs.ts';
import {
  deliveredGoodsOf,
  type GoodsReceiptFormLine,
  goodBaseMilli,
  isUnusuallyDear,
  lineAmount,
  lineFactorMilli,
  lineUnitCode,
  usualUnitCost,
} from '../goods-receipt-line.ts';

interface LineFields {
  unitId: string | null;
  quantity: string;
  damaged: string;
  cost: string;
  costSetByHand: boolean;
}

/** Sets how much came of one kind of goods and at what price. Closes with what changes, and with null to remove the line. */
export function ReceiptLineDialog({ line }: { line: GoodsReceiptFormLine }) {
  const close = useClose<Partial<GoodsReceiptFormLine> | null>();
  const { label, baseUnitCode, purchaseUnits, usualCost } = line;
  const known: LineFields = {
    unitId: line.unitId,
    quantity: formatQtyMilli(line.qtyMilli),
    damaged: line.damagedQtyMilli > 0 ? formatQtyMilli(line.damagedQtyMilli) : '',
    cost: amountFieldText(line.unitCost),
    costSetByHand: line.costSetByHand,
  };
  // What nobody touched is what it was, also where no field could take it: 100.000 pieces have a digit too many.
  const readQty = (text: string, knownText: string, knownMilli: number) =>
    text === knownText ? knownMilli : parseQtyMilli(text);
  const read = ({ quantity, damaged, cost, unitId, costSetByHand }: LineFields) => ({
    unitId,
    qtyMilli: readQty(quantity, known.quantity, line.qtyMilli),
    damagedQtyMilli: damaged.trim() === '' ? 0 : readQty(damaged, known.damaged, line.damagedQtyMilli),
    unitCost: amountFromField(cost),
    costSetByHand,
  });

  // Only what can be read can be submitted.
  const form = useForm(known, (values) => close(read(values) as Partial<GoodsReceiptFormLine>));
  const { qtyMilli, damagedQtyMilli, ...edited } = read(form.values);
  const isCounted = qtyMilli !== null && qtyMilli > 0;
  const isDamageWrong = damagedQtyMilli === null || (qtyMilli !== null && damagedQtyMilli > qtyMilli);
  const result = { ...line, ...edited, qtyMilli: qtyMilli ?? 0, damagedQtyMilli: damagedQtyMilli ?? 0 };
  const factorMilli = lineFactorMilli(result);
  const unitCode = lineUnitCode(result);
  const usual = usualUnitCost(result);
  const goods = deliveredGoodsOf(result);
  const brokenText = `Jumlah ${unitCode ?? 'pcs'} harus bilangan bulat`;
  const quantityProblem = !isCounted ? 'Isi jumlah' : isBrokenDelivery(goods, qtyMilli) && brokenText;
  const damageProblem = isDamageWrong
    ? 'Tidak boleh melebihi jumlah datang'
    : isBrokenDelivery(goods, result.damagedQtyMilli) && brokenText;

  const changeUnit = (chosenId: string | null) => {
    const newFactor = lineFactorMilli({ purchaseUnits, unitId: chosenId });
    const newCost = edited.costSetByHand
      ? roundHalfAwayFromZero((edited.unitCost * newFactor) / factorMilli)
      : scaleMilli(usualCost, newFactor);
    form.change({ unitId: chosenId, cost: amountFieldText(newCost) });
  };
  const step = (units: 1 | -1) =>
    form.change({ quantity: formatQtyMilli(Math.max(1000, (qtyMilli ?? 0) + units * 1000)) });

  return (
    <FormDialog
      form={form}
      title={label}
      submitLabel="OK"
      submitId="gl-ok"
      isReady={!quantityProblem && !damageProblem}
      otherActions={
        <Button color="error" data-testid="gl-remove" onClick={() => close(null)} sx={{ mr: 'auto' }}>
          Hapus baris
        </Button>
      }
    >
      {purchaseUnits.length > 0 && (
        <div>
          <Typography variant="body2" color="textSecondary" sx={{ mb: 1 }}>
            Satuan beli
          </Typography>
          <ChipRow>
            <ChoiceChip
              id="gl-unit-base"
              label={baseUnitCode ?? 'Satuan dasar'}
              selected={edited.unitId === null}
              onClick={() => changeUnit(null)}
            />
            {purchaseUnits.map((unit) => (
              <ChoiceChip
                key={unit.id}
                id={`gl-unit-${unit.code}`}
                label={`${unit.code} (isi ${formatQtyMilli(unit.factorMilli)})`}
                selected={edited.unitId === unit.id}
                onClick={() => changeUnit(unit.id)}
              />
            ))}
          </ChipRow>
        </div>
      )}
      {/* The keys of a keyboard go from the quantity to its price. */}
      <Stack direction="row" sx={{ gap: 1, alignItems: 'start' }}>
        <IconButton aria-label="Kurangi" tabIndex={-1} onClick={() => step(-1)}>
          <Remove />
        </IconButton>
        <DecimalField
          label="Jumlah datang"
          unit={unitCode}
          autoFocus
          data-testid="gl-qty"
          {...form.field('quantity')}
          error={quantityProblem !== false}
          helperText={quantityProblem}
        />
        <IconButton aria-label="Tambah" tabIndex={-1} onClick={() => step(1)}>
          <Add />
        </IconButton>
      </Stack>
      <MoneyField
        label={`Harga beli per ${unitCode ?? 'satuan'}`}
        data-testid="gl-cost"
        value={form.values.cost}
        onChange={(event) => form.change({ cost: event.target.value, costSetByHand: true })}
        helperText={
          isUnusuallyDear(edited.unitCost, usual) ? (
            <Box component="span" sx={{ color: 'warning.main' }}>
              Biasanya {formatRupiah(usual)} per {unitCode ?? 'satuan'}
            </Box>
          ) : (
            factorMilli !== 1000 &&
            edited.unitCost > 0 &&
            `= ${formatRupiah(unitCostInBase(edited.unitCost, factorMilli))} per ${baseUnitCode ?? 'satuan'}`
          )
        }
      />
      <DecimalField
        label="Rusak / ditolak (opsional)"
        unit={unitCode}
        data-testid="gl-damaged"
        {...form.field('damaged')}
        error={damageProblem !== false}
        helperText={damageProblem || 'Dicatat, tidak masuk stok dan tidak dibayar'}
      />
      {!quantityProblem && !damageProblem && (
        <Typography sx={{ fontWeight: 600 }}>
          Masuk stok {formatQtyWithUnit(goodBaseMilli(result), baseUnitCode)} · {formatRupiah(lineAmount(result))}
        </Typography>
      )}
    </FormDialog>
  );
}
