/** How long ago money was due, in the order in which screens tell it, each with its last day. */
export const agingBuckets = {
  CURRENT: { label: 'Belum jatuh tempo', lastDay: 0 },
  D1_30: { label: 'Lewat 1–30 hari', lastDay: 30 },
  D31_60: { label: 'Lewat 31–60 hari', lastDay: 60 },
  D60_PLUS: { label: 'Lewat > 60 hari', lastDay: Number.POSITIVE_INFINITY },
} as const;

export type AgingKey = keyof typeof agingBuckets;

export const agingKeys = Object.keys(agingBuckets) as AgingKey[];

export const agingKeyOf = (daysOverdue: number): AgingKey =>
  agingKeys.find((key) => daysOverdue <= agingBuckets[key].lastDay) as AgingKey;
