import { call } from '../../screen_pieces/call.ts';
import { useReadByTheClock } from '../../screen_pieces/use-read.ts';
import type { WorkshopBoard } from '../workshop-board.ts';
import type { BoardColumn } from './board-columns.tsx';
import { BoardScreen } from './board-screen.tsx';

/** Every vehicle that is here. */
export function WorkshopBoardScreen({ opened }: { opened?: 'working' | 'parts' | 'ready' }) {
  const board = useReadByTheClock(call.workshop.loadWorkshopBoard);
  return <BoardScreen title="Papan bengkel" board={board} columnsOf={columnsOf} opened={opened} />;
}

const columnsOf = ({ queued, inProgress, waitingForParts, ready }: WorkshopBoard): BoardColumn[] => [
  { key: 'waiting', title: 'Menunggu', cards: queued },
  { key: 'working', title: 'Dikerjakan', cards: inProgress },
  { key: 'parts', title: 'Menunggu part', cards: waitingForParts },
  { key: 'ready', title: 'Siap', cards: ready },
];
