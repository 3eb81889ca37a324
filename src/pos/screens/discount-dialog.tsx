/*
 * Two dialogs, one for a single subject and one for a whole order, share one form for entering a
 * discount. The current discount is turned into a type and a text, useForm holds them while they
 * are edited, and submitting parses them back into the value that the dialog closes with. An
 * answer with a null discount asks for removal, which is not the same as closing without an
 * answer. The shared form also parses the text during typing, for the price preview and to decide
 * whether it can be submitted.
 */
import Button from '@mui/material/Button';
import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import type { ReactNode } from 'react';
import { type DiscountValue, discountAmount } from '../../catalog/pricing/cart-totals.ts';
import { validationError } from '../../core/errors.ts';
import { formatRupiah } from '../../core/formats.ts';
import { DecimalField, MoneyField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { ToggleChoice } from '../../screen_pieces/toggle-choice.tsx';
import { type Form, useForm } from '../../screen_pieces/use-form.ts';
import { discountFieldText, parseDiscount } from '../discount-entry.ts';
import type { OrderDiscount } from '../order-payment-summary.ts';

/** Null takes the discount away. */
export type DiscountAnswer = { discount: DiscountValue | null };

interface DiscountDialogProps {
  /** What the discount is for. */
  subject: string;
  discount: DiscountValue | null;
  /** What it costs without a discount, where that is one row of the cart. */
  price?: number | undefined;
}

export function DiscountDialog({ subject, discount, price }: DiscountDialogProps) {
  const close = useClose<DiscountAnswer>();
  // A null from parseDiscount is passed on as it is and means the same as the remove button.
  const form = useForm(entryOf(discount), ({ type, value }) => close({ discount: parseDiscount(type, value) }));
  return (
    <DiscountForm
      form={form}
      id="discount"
      title={`Diskon ${subject}`}
      types={{ AMOUNT: 'Rp', PERCENT: '%' }}
      price={price}
      onRemove={discount && (() => close({ discount: null }))}
    />
  );
}

/** For a whole order, where somebody will want to know why. */
export function OrderDiscountDialog({ discount, reason }: OrderDiscount) {
  const close = useClose<OrderDiscount>();
  // Clears the reason along with the discount, so no reason is left standing for a discount that
  // is gone.
  const remove = () => close({ discount: null, reason: null });
  const form = useForm({ ...entryOf(discount), reason: reason ?? '' }, ({ type, value, reason: typedReason }) => {
    const given = parseDiscount(type, value);
    const why = typedReason.trim();
    // Checked before the reason, so taking a discount away needs no explanation. A real discount
    // with a reason of nothing but spaces is stopped by an error tied to the reason field, and the
    // dialog does not close.
    if (given === null) remove();
    else if (why === '') throw validationError('Isi alasan diskon', 'reason');
    else close({ discount: given, reason: why });
  });
  return (
    <DiscountForm
      form={form}
      id="order-discount"
      title="Diskon"
      types={{ AMOUNT: 'Rupiah', PERCENT: 'Persen' }}
      onRemove={discount && remove}
    >
      <TextField
        label="Alasan diskon"
        placeholder="mis. pelanggan langganan"
        {...form.field('reason')}
        slotProps={{
          htmlInput: { maxLength: 200, autoCapitalize: 'sentences', 'data-testid': 'order-discount-reason' },
        }}
      />
    </DiscountForm>
  );
}

interface DiscountEntry {
  type: DiscountValue['type'];
  value: string;
}

/**
 * Without a discount the form starts on rupiah with an empty field.
 */
const entryOf = (discount: DiscountValue | null): DiscountEntry => ({
  type: discount?.type ?? 'AMOUNT',
  value: discount ? discountFieldText(discount) : '',
});

interface DiscountFormProps {
  /**
   * The order dialog passes a form that also holds a reason; the fields built here bind to the
   * type and the value alone.
   */
  form: Form<DiscountEntry>;
  /** Begins the stable keys of the controls. */
  id: string;
  title: string;
  types: Record<DiscountValue['type'], string>;
  price?: number | undefined;
  /** Null while there is no discount. */
  onRemove: (() => void) | null;
  children?: ReactNode;
}

function DiscountForm({ form, id, title, types, price, onRemove, children }: DiscountFormProps) {
  const { type, value } = form.values;
  // Null while the text gives no discount. A blank field may still be submitted, as that is how a
  // discount is cleared by hand; other text that cannot be read holds the submit button back.
  const discount = parseDiscount(type, value);
  // Needs a known price and a rupiah discount: with a price of 50.000 and a discount of 15.000 it
  // shows 35.000. The order dialog passes no price and so gets no hint.
  const hint =
    type === 'AMOUNT' && price !== undefined
      ? `Harga jadi ${formatRupiah(price - discountAmount(price, discount))}`
      : undefined;
  // Shared by the rupiah and the percent field. Changing the type mounts the other component, so
  // autoFocus puts the cursor into the emptied field again.
  const field = { autoFocus: true, 'data-testid': `${id}-value`, ...form.field('value', hint) };
  return (
    <FormDialog
      form={form}
      title={title}
      submitLabel="Pakai"
      submitId={`${id}-ok`}
      isReady={discount !== null || value.trim() === ''}
      otherActions={onRemove && <Button onClick={onRemove}>Hapus diskon</Button>}
    >
      <ToggleChoice
        options={types}
        value={type}
        // 15.000 rupiah must not become 15 percent.
        onChange={(chosen) => form.change({ type: chosen, value: '' })}
      />
      {type === 'AMOUNT' ? (
        <MoneyField {...field} label="Diskon (Rp)" />
      ) : (
        <DecimalField {...field} label="Diskon (%)" unit="%" />
      )}
      {children}
    </FormDialog>
  );
}
