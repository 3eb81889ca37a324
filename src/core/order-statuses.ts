/** The way of an order, as messages and papers call its stages. */
export const orderStatusLabels = {
  RECEIVED: 'Diterima',
  ESTIMATE: 'Estimasi',
  APPROVED: 'Disetujui',
  IN_PROGRESS: 'Dikerjakan',
  WAITING_PARTS: 'Menunggu Part',
  READY: 'Siap Diambil',
  PICKED_UP: 'Sudah Diambil',
  CANCELLED: 'Dibatalkan',
} as const;

export type OrderStatus = keyof typeof orderStatusLabels;

/** A status that only later versions know is shown as it is. */
export const orderStatusLabel = (status: string): string =>
  Object.hasOwn(orderStatusLabels, status) ? orderStatusLabels[status as OrderStatus] : status;

/** The same on screens: "Siap diambil". */
export function orderStatusOnScreen(status: string): string {
  const label = orderStatusLabel(status);
  return label.slice(0, 1) + label.slice(1).toLowerCase();
}

/** All of these, for `StatusChip`. */
export const statusLabelsOnScreen: Readonly<Record<string, string>> = Object.fromEntries(
  Object.keys(orderStatusLabels).map((status) => [status, orderStatusOnScreen(status)]),
);

/** What is to be done is still an estimate, to which the customer has yet to agree. */
export const estimateStatuses = ['RECEIVED', 'ESTIMATE'] as const;

export const isInEstimate = (status: string): boolean => (estimateStatuses as readonly string[]).includes(status);

/** Somebody still has to work on the order. */
export const unfinishedStatuses = [...estimateStatuses, 'APPROVED', 'IN_PROGRESS', 'WAITING_PARTS'] as const;

/** The vehicle is still here. */
export const openStatuses = [...unfinishedStatuses, 'READY'] as const;

/** Nothing of the order can be changed any more. */
export const closedStatuses = ['PICKED_UP', 'CANCELLED'] as const;

export const isClosed = (status: string): boolean => (closedStatuses as readonly string[]).includes(status);

/** A list of statuses for SQL: they are fixed words. */
export const statusesSql = (statuses: readonly OrderStatus[]): string => `('${statuses.join("', '")}')`;

/** Where money or a vehicle would get lost with an order: one in a status that only later versions know counts, too. */
export const isNotClosedSql = `status NOT IN ${statusesSql(closedStatuses)}`;

/** Promised for a time that has passed. What stands ready is not late: the customer is. */
export const isOverdue = (order: { status: string; promised_at: string | null }, now: string): boolean =>
  order.promised_at !== null &&
  order.promised_at < now &&
  (unfinishedStatuses as readonly string[]).includes(order.status);

/** The same for rows of orders: it takes the time of now. */
export const isOverdueSql = `status IN ${statusesSql(unfinishedStatuses)} AND promised_at < ?`;
