import Button from '@mui/material/Button';
import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { type ChangeEvent, type ReactNode, useState } from 'react';
import type { DiscountValue } from '../../catalog/pricing/cart-totals.ts';
import { DecimalField, MoneyField } from '../../core/screens/fields.tsx';
import { FormDialog } from '../../core/screens/form-dialog.tsx';
import { ToggleChoice } from '../../core/screens/toggle-choice.tsx';
import { discountFieldText, parseDiscount } from '../discount-entry.ts';
import type { OrderDiscount } from '../order-payment.ts';

/** Null takes the discount away. */
export type DiscountAnswer = { discount: DiscountValue | null };

interface DiscountDialogProps {
  /** What the discount is for. */
  subject: string;
  discount: DiscountValue | null;
}

export function DiscountDialog({ subject, discount }: DiscountDialogProps) {
  const close = useClose<DiscountAnswer>();
  return (
    <DiscountForm
      id="discount"
      title={`Diskon ${subject}`}
      types={{ AMOUNT: 'Rp', PERCENT: '%' }}
      discount={discount}
      onDone={(given) => close({ discount: given })}
    />
  );
}

/** For a whole order, where somebody will want to know why. */
export function OrderDiscountDialog({ discount, reason }: OrderDiscount) {
  const close = useClose<OrderDiscount>();
  const [typedReason, setReason] = useState(reason ?? '');
  const [isReasonMissing, setReasonMissing] = useState(false);
  const finish = (given: DiscountValue | null) => {
    const why = typedReason.trim();
    if (given === null) close({ discount: null, reason: null });
    else if (why === '') setReasonMissing(true);
    else close({ discount: given, reason: why });
  };
  return (
    <DiscountForm
      id="order-discount"
      title="Diskon"
      types={{ AMOUNT: 'Rupiah', PERCENT: 'Persen' }}
      discount={discount}
      onDone={finish}
    >
      <TextField
        label="Alasan diskon"
        placeholder="mis. pelanggan langganan"
        error={isReasonMissing}
        helperText={isReasonMissing && 'Isi alasan diskon'}
        value={typedReason}
        onChange={(event) => setReason(event.target.value)}
        slotProps={{
          htmlInput: { maxLength: 200, autoCapitalize: 'sentences', 'data-testid': 'order-discount-reason' },
        }}
      />
    </DiscountForm>
  );
}

interface DiscountFormProps {
  /** Begins the stable keys of the controls. */
  id: string;
  title: string;
  types: Record<DiscountValue['type'], string>;
  discount: DiscountValue | null;
  onDone: (discount: DiscountValue | null) => void;
  children?: ReactNode;
}

function DiscountForm({ id, title, types, discount, onDone, children }: DiscountFormProps) {
  const [type, setType] = useState<DiscountValue['type']>(discount?.type ?? 'AMOUNT');
  const [text, setText] = useState(discount ? discountFieldText(discount) : '');
  const typed = parseDiscount(type, text);
  const field = {
    autoFocus: true,
    value: text,
    onChange: (event: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => setText(event.target.value),
    'data-testid': `${id}-value`,
  };
  return (
    <FormDialog
      title={title}
      submitLabel="Pakai"
      submitId={`${id}-ok`}
      isReady={typed !== null || text.trim() === ''}
      onSubmit={() => onDone(typed)}
      otherActions={discount && <Button onClick={() => onDone(null)}>Hapus diskon</Button>}
    >
      <ToggleChoice
        options={types}
        value={type}
        onChange={(chosen) => {
          setType(chosen);
          // 15.000 rupiah must not become 15 percent.
          setText('');
        }}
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
