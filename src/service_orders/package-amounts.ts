import { scaleMilli } from '../catalog/quantities.ts';

interface PricedPart {
  qtyMilli: number;
  sellPrice: number;
}

export const partTotal = ({ qtyMilli, sellPrice }: PricedPart): number => scaleMilli(sellPrice, qtyMilli);

export const partsTotal = (parts: readonly PricedPart[]): number =>
  parts.reduce((sum, part) => sum + partTotal(part), 0);
