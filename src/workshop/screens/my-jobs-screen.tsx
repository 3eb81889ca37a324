import Button from '@mui/material/Button';
import { type ReactNode, useState } from 'react';
import { call } from '../../core/screens/call.ts';
import { useReadByTheClock } from '../../core/screens/use-read.ts';
import type { WorkshopBoard } from '../workshop-board.ts';
import type { BoardColumn } from './board-columns.tsx';
import { BoardScreen } from './board-screen.tsx';

/** What a mechanic has to do. */
export function MyJobsScreen({ actions }: { actions: ReactNode }) {
  const [showAll, setShowAll] = useState(false);
  const board = useReadByTheClock(call.workshop.loadMyBoard, showAll);
  return (
    <BoardScreen
      title="Pekerjaan saya"
      board={board}
      columnsOf={columnsOf}
      actions={
        <>
          <Button data-testid="jobs-all" onClick={() => setShowAll(!showAll)}>
            {showAll ? 'Punya saya' : 'Semua'}
          </Button>
          {actions}
        </>
      }
    />
  );
}

const columnsOf = ({ queued, inProgress, waitingForParts }: WorkshopBoard): BoardColumn[] => [
  { key: 'todo', title: 'Belum mulai', cards: queued },
  { key: 'working', title: 'Dikerjakan', cards: inProgress },
  { key: 'parts', title: 'Menunggu part', cards: waitingForParts },
];
