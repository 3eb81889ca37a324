import { scaleMilli } from '../../catalog/quantities.ts';
import { sumOf } from '../../core/sum-of.ts';
import type { OrderLine } from '../order-records.ts';

export const lineTotal = ({ unit_price, qty_milli }: Pick<OrderLine, 'unit_price' | 'qty_milli'>): number =>
  scaleMilli(unit_price, qty_milli);

/** Each line is rounded by itself. Tax, discounts and promotions come with the bill. */
export const estimateTotalOfLines = (lines: readonly Pick<OrderLine, 'unit_price' | 'qty_milli'>[]): number =>
  sumOf(lines.map(lineTotal));
