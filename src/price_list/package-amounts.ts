import { scaleMilli } from '../catalog/quantities.ts';
import { sumOf } from '../core/sum-of.ts';

interface PricedPart {
  qtyMilli: number;
  sellPrice: number;
}

export const partTotal = ({ qtyMilli, sellPrice }: PricedPart): number => scaleMilli(sellPrice, qtyMilli);

export const partsTotal = (parts: readonly PricedPart[]): number => sumOf(parts.map(partTotal));
