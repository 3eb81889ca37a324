import { call } from '../../screen_pieces/call.ts';
import { useReadByTheClock } from '../../screen_pieces/use-read.ts';
import type { BoardCard, WorkshopBoard } from '../workshop-board.ts';
import type { BoardColumn } from './board-columns.tsx';
import { BoardScreen } from './board-screen.tsx';

/** "late" is the first one with a vehicle that is late, "asked" with one whose customer has yet to answer. */
export type OpenedColumn = 'working' | 'parts' | 'ready' | 'late' | 'asked';

/** Every vehicle that is here. */
export function WorkshopBoardScreen({ opened }: { opened?: OpenedColumn }) {
  const board = useReadByTheClock(call.workshop.loadWorkshopBoard);
  const isSought = (card: BoardCard) => (opened === 'asked' ? card.awaitingApprovalCount > 0 : card.isOverdue);
  const first = board && columnsOf(board).find(({ cards }) => cards.some(isSought));
  const column = opened === 'late' || opened === 'asked' ? first?.key : opened;
  return <BoardScreen title="Papan bengkel" board={board} columnsOf={columnsOf} opened={column} />;
}

const columnsOf = ({ queued, inProgress, waitingForParts, ready }: WorkshopBoard): BoardColumn[] => [
  { key: 'waiting', title: 'Menunggu', cards: queued },
  { key: 'working', title: 'Dikerjakan', cards: inProgress },
  { key: 'parts', title: 'Menunggu part', cards: waitingForParts },
  { key: 'ready', title: 'Siap', cards: ready },
];
