import { invalidError } from '../core/errors.ts';
import { amountFromField } from '../core/formats.ts';
import { parseQtyMilli } from './quantities.ts';

export interface StockAdjustment {
  variantId: string;
  /** Negative takes stock away. */
  qtyMilli: number;
  type: 'ADJUST' | 'DAMAGE';
  reason: string;
  /** What one base unit of incoming stock cost, when somebody knows it. */
  unitCost: number | null;
}

/** What somebody typed into the dialog that adds, corrects or writes off stock. */
export interface StockAdjustmentForm {
  variantId: string;
  kind: 'in' | 'adjust' | 'damage';
  /** Only a correction asks for the direction. */
  reduces: boolean;
  quantity: string;
  unitCost: string;
  reason: string;
}

/** By how much the stock will change; null without an amount. */
export function typedChangeMilli({ kind, reduces, quantity }: StockAdjustmentForm): number | null {
  const takesAway = kind === 'damage' || (kind === 'adjust' && reduces);
  const qtyMilli = parseQtyMilli(quantity) || null;
  return qtyMilli && takesAway ? -qtyMilli : qtyMilli;
}

export function adjustmentFromForm(form: StockAdjustmentForm): StockAdjustment {
  const { variantId, kind, reason } = form;
  const qtyMilli = typedChangeMilli(form);
  if (qtyMilli === null) throw invalidError('Isi jumlah lebih dari 0', 'quantity');
  return {
    variantId,
    qtyMilli,
    type: kind === 'damage' ? 'DAMAGE' : 'ADJUST',
    reason,
    unitCost: kind === 'in' && form.unitCost !== '' ? amountFromField(form.unitCost) : null,
  };
}
