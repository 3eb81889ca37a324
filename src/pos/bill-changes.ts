interface BillLine {
  key: string;
  name: string;
  total: number;
}

/** What a customer is told to pay, and for what. */
export interface Bill {
  total: number;
  lines: readonly BillLine[];
}

/** What makes one bill come to another total than the one before. */
export function billChanges(from: Bill, to: Bill) {
  const totals = ({ lines }: Bill) => new Map(lines.map(({ key, total }) => [key, total]));
  const [before, now] = [totals(from), totals(to)];
  const gone = from.lines.filter(({ key }) => !now.has(key));
  return [...to.lines, ...gone]
    .map(({ key, name }) => ({ key, name, before: before.get(key) ?? 0, now: now.get(key) ?? 0 }))
    .filter((line) => line.before !== line.now);
}
