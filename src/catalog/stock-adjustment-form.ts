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

export function adjustmentFromForm(form: StockAdjustmentForm): StockAdjustment {
  const { variantId, kind, reason } = form;
  const quantity = parseQtyMilli(form.quantity);
  if (!quantity) throw invalidError('Isi jumlah lebih dari 0', 'quantity');
  const takesAway = kind === 'damage' || (kind === 'adjust' && form.reduces);
  return {
    variantId,
    qtyMilli: takesAway ? -quantity : quantity,
    type: kind === 'damage' ? 'DAMAGE' : 'ADJUST',
    reason,
    unitCost: kind === 'in' && form.unitCost !== '' ? amountFromField(form.unitCost) : null,
  };
}
