import { shortDateTime, timeText } from '../core/dates.ts';
import { isInEstimate, type OrderStatus } from '../core/order-statuses.ts';
import type { BoardCard } from './workshop-board.ts';

type StandOfJob = Pick<BoardCard, 'kind' | 'status' | 'isAgreed' | 'newWork'>;

/** Where a tap on the board takes a job; null while others have to act, such as the customer. */
export function nextBoardStatus({ kind, status, isAgreed, newWork }: StandOfJob): OrderStatus | null {
  // Nobody has to agree to what the workshop's own warranty pays.
  if (status === 'APPROVED' || (isInEstimate(status) && (isAgreed || kind === 'WARRANTY'))) return 'IN_PROGRESS';
  // Somebody has to say whether that is still to be done.
  if (status === 'READY' && newWork.length > 0) return 'IN_PROGRESS';
  return status === 'IN_PROGRESS' || status === 'WAITING_PARTS' ? 'READY' : null;
}

/** Tells the mechanic what is left to do of a job that was done before, and asks for it where it stands ready. */
export function newWorkText(status: string, newWork: readonly string[]): string | null {
  if (newWork.length === 0) return null;
  return `${status === 'READY' ? 'Masih perlu dikerjakan?' : 'Belum dikerjakan:'} ${newWork.join(', ')}`;
}

/** What keeps the job from going on: "2 item menunggu persetujuan · 1 temuan perlu harga" */
export const openQuestionsText = (card: BoardCard): string => {
  const { status, newWork, awaitingApprovalCount, needsPriceCount, requestedParts, isUntold } = card;
  return [
    requestedParts && `Minta part: ${requestedParts}`,
    newWorkText(status, newWork),
    isUntold && 'Pelanggan belum dikabari',
    awaitingApprovalCount > 0 && `${awaitingApprovalCount} item menunggu persetujuan`,
    needsPriceCount > 0 && `${needsPriceCount} temuan perlu harga`,
  ]
    .filter(Boolean)
    .join(' · ');
};

/** Whose turn it is, how long the vehicle has been here, where it stands and when it is promised. */
export const boardTimeText = (card: BoardCard): string =>
  [...waitingTexts(card), card.bay, promiseText(card)].filter(Boolean).join(' · ');

/** Motorcycles are done one after the other while their riders wait; cars stay. */
function waitingTexts({ vehicleClass, queuePosition, receivedAt, daysIn }: BoardCard): (string | false)[] {
  const time = timeText(new Date(receivedAt));
  if (vehicleClass === 'CAR') return [daysIn > 0 ? `Menginap ${daysIn} hari` : `Masuk hari ini ${time}`];
  return [
    queuePosition !== null && (queuePosition === 0 ? 'Berikutnya' : `${queuePosition} kendaraan di depan`),
    `Datang ${daysIn > 0 ? shortDateTime(receivedAt) : time}`,
  ];
}

export const promiseText = ({ promisedAt, status }: BoardCard): string | false =>
  promisedAt !== null && status !== 'READY' && `janji ${shortDateTime(promisedAt)}`;
