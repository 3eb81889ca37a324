import type { OrderLine } from '../order-records.ts';
import { lineTotal } from './line-totals.ts';

/** A stamp card gives one service, the dearest of those that count; 0 sets no limit to what it may be worth. */
export function dearestService(
  lines: readonly OrderLine[],
  serviceOf: (line: OrderLine) => string | null,
  mostWorth: number,
): number {
  const prices = new Map<string | null, number>();
  for (const line of lines) {
    const service = serviceOf(line);
    prices.set(service, (prices.get(service) ?? 0) + lineTotal(line));
  }
  const dearest = Math.max(0, ...prices.values());
  return mostWorth > 0 ? Math.min(mostWorth, dearest) : dearest;
}
