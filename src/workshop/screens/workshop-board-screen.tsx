import { call } from '../../screen_pieces/call.ts';
import { useReadByTheClock } from '../../screen_pieces/use-read.ts';
import type { WorkshopBoard } from '../workshop-board.ts';
import type { BoardColumn } from './board-columns.tsx';
import { BoardScreen } from './board-screen.tsx';

/** "late" is the first one with a vehicle that is late. */
export type OpenedColumn = 'working' | 'parts' | 'ready' | 'late';

/** Every vehicle that is here. */
export function WorkshopBoardScreen({ opened }: { opened?: OpenedColumn }) {
  const board = useReadByTheClock(call.workshop.loadWorkshopBoard);
  const late = board && columnsOf(board).find(({ cards }) => cards.some(({ isOverdue }) => isOverdue));
  const column = opened === 'late' ? late?.key : opened;
  return <BoardScreen title="Papan bengkel" board={board} columnsOf={columnsOf} opened={column} />;
}

const columnsOf = ({ queued, inProgress, waitingForParts, ready }: WorkshopBoard): BoardColumn[] => [
  { key: 'waiting', title: 'Menunggu', cards: queued },
  { key: 'working', title: 'Dikerjakan', cards: inProgress },
  { key: 'parts', title: 'Menunggu part', cards: waitingForParts },
  { key: 'ready', title: 'Siap', cards: ready },
];
