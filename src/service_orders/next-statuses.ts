import type { OrderStatus } from '../core/order-statuses.ts';

type Steps = Partial<Record<OrderStatus, readonly OrderStatus[]>>;

const usualSteps: Steps = {
  RECEIVED: ['IN_PROGRESS'],
  APPROVED: ['IN_PROGRESS'],
  IN_PROGRESS: ['WAITING_PARTS', 'READY'],
  WAITING_PARTS: ['IN_PROGRESS', 'READY'],
  READY: ['IN_PROGRESS'],
};

const stepsByKind: Readonly<Record<string, Steps>> = {
  WORKSHOP: { ...usualSteps, RECEIVED: ['ESTIMATE'], ESTIMATE: ['APPROVED'] },
  MITRA: {
    ...usualSteps,
    RECEIVED: ['ESTIMATE', 'IN_PROGRESS'],
    ESTIMATE: ['APPROVED'],
    IN_PROGRESS: ['WAITING_PARTS', 'READY', 'ESTIMATE'],
  },
};

/** Where an order may go by hand. Pickup and cancellation have steps of their own, since money moves with them. */
export const nextStatuses = (status: string, kind: string): readonly OrderStatus[] =>
  (stepsByKind[kind] ?? usualSteps)[status as OrderStatus] ?? [];
