import type { VehicleClass } from '../core/config/vehicle-types.ts';
import type { ServiceOrderListItem } from '../service_orders/order-list.ts';
import type { WorkshopOrderDetails } from '../service_orders/workshop-details.ts';

type ShownOfOrder = 'id' | 'number' | 'kind' | 'status' | 'receivedAt' | 'promisedAt' | 'isOverdue';
type ShownOfDetails = 'plate' | 'brand' | 'model' | 'complaint' | 'queueNo' | 'bay';

/** A job as everybody may read it on the wall: the vehicle and its work, nothing of the owner and no price. */
export interface BoardCard
  extends Pick<ServiceOrderListItem, ShownOfOrder>,
    Pick<WorkshopOrderDetails, ShownOfDetails> {
  vehicleClass: VehicleClass;
  /** What is to be done. What the customer has declined isn't. */
  lineSummary: string;
  staffNames: string[];
  /** Nights since the vehicle came in. */
  daysIn: number;
  /** How many vehicles come before it; null when it doesn't wait for its work to begin. */
  queuePosition: number | null;
  awaitingApprovalCount: number;
  needsPriceCount: number;
  /** Without which its mechanic can't go on, in their own words. */
  requestedParts: string | null;
  /** What the customer has said since the order last moved on. */
  answer: string | null;
  /** Work can begin without another word from the customer. */
  isAgreed: boolean;
  /** What came after everything else was done, such as a finding to which the customer has just agreed. */
  newWork: string[];
  /** It is ready, and its customer hasn't heard of that. */
  isUntold: boolean;
}

/** The jobs by how far they are, what came first on top. */
export interface WorkshopBoard {
  queued: BoardCard[];
  inProgress: BoardCard[];
  waitingForParts: BoardCard[];
  ready: BoardCard[];
}

/** The jobs of one lift. */
export interface BayGroup {
  name: string;
  cards: BoardCard[];
}

export const boardCards = ({ queued, inProgress, waitingForParts, ready }: WorkshopBoard): BoardCard[] => [
  ...queued,
  ...inProgress,
  ...waitingForParts,
  ...ready,
];

/** Whoever of the mechanics begins it takes it on. */
export const isUnassigned = ({ staffNames }: BoardCard): boolean => staffNames.length === 0;

export const overdueCardCount = (board: WorkshopBoard): number =>
  boardCards(board).filter(({ isOverdue }) => isOverdue).length;
