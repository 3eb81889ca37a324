import { parseQtyMilli } from '../catalog/quantities.ts';
import { validationError } from '../core/errors.ts';
import { amountFromField } from '../core/formats.ts';

/** Reads how much of something is sold, in thousandths; nothing of it would be no line. */
export function requireQuantity(text: string): number {
  const qtyMilli = parseQtyMilli(text);
  if (!qtyMilli) throw validationError('Isi jumlah lebih dari 0', 'quantity');
  return qtyMilli;
}

type FreeLineKind = 'SERVICE' | 'PART';

/** Work or goods on an order that no catalogue knows. */
export interface FreeLine {
  kind: FreeLineKind;
  description: string;
  qtyMilli: number;
  unitPrice: number;
}

/** As it is being filled in. */
export interface FreeLineForm {
  kind: FreeLineKind | null;
  description: string;
  quantity: string;
  unitPrice: string;
}

export function freeLineFromForm({ kind, description, quantity, unitPrice }: FreeLineForm): FreeLine {
  if (kind === null) throw validationError('Pilih jasa atau part', 'kind');
  if (description.trim() === '') throw validationError('Isi keterangan', 'description');
  return {
    kind,
    description: description.trim(),
    qtyMilli: requireQuantity(quantity),
    unitPrice: amountFromField(unitPrice),
  };
}
