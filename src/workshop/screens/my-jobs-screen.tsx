/*
 * Shows the jobs of a mechanic on a board with three columns, and lets them switch to everybody's.
 * One state value picks the view and with it the data to read, the title and the column opened
 * first. From their own jobs a note leads to the vehicles without a mechanic, and moving one of
 * those leads back to their own.
 */
import Button from '@mui/material/Button';
import { type ReactNode, useState } from 'react';
import { call } from '../../screen_pieces/call.ts';
import { useReadByTheClock } from '../../screen_pieces/use-read.ts';
import { type BoardCard, isUnassigned, type WorkshopBoard } from '../workshop-board.ts';
import type { BoardColumn } from './board-columns.tsx';
import { BoardScreen } from './board-screen.tsx';

/** What a mechanic has to do. */
export function MyJobsScreen({ actions, footer }: { actions: ReactNode; footer: ReactNode }) {
  const [shown, setShown] = useState<'mine' | 'begun' | 'unassigned' | 'all'>('mine');
  // Both values show the same jobs; begun differs only in opening the column of work in progress.
  const isMine = shown === 'mine' || shown === 'begun';
  const board = useReadByTheClock(call.workshop.loadMyBoard, !isMine);
  // Counted only in the own view, since the note is an invitation to leave it. At 0 the note is
  // false and adds nothing to the column.
  const free = isMine ? (board?.unassignedCount ?? 0) : 0;
  const note = free > 0 && (
    <>
      {free} kendaraan belum punya mekanik
      <br />
      <Button data-testid="jobs-unassigned" onClick={() => setShown('unassigned')}>
        Lihat
      </Button>
    </>
  );
  const columnsOf = (jobs: WorkshopBoard): BoardColumn[] => {
    // The unassigned view reads the same board as the view of all jobs and narrows it here.
    const cardsOf = (cards: readonly BoardCard[]) => (shown === 'unassigned' ? cards.filter(isUnassigned) : cards);
    return [
      { key: 'todo', title: 'Belum mulai', cards: cardsOf(jobs.queued), ...(note && { note }) },
      { key: 'working', title: 'Dikerjakan', cards: cardsOf(jobs.inProgress) },
      { key: 'parts', title: 'Menunggu part', cards: cardsOf(jobs.waitingForParts) },
    ];
  };
  // Nobody looks for the vehicle that they were just told of.
  const withCards = shown === 'unassigned' && board && columnsOf(board).find(({ cards }) => cards.length > 0);
  // The key gives each view a fresh board screen, so nothing kept inside it carries over. The
  // unassigned view opens at its first column with cards: with nothing queued and two in progress,
  // that is working.
  return (
    <BoardScreen
      key={shown}
      title={shown === 'unassigned' ? 'Belum punya mekanik' : 'Pekerjaan saya'}
      board={board}
      footer={footer}
      columnsOf={columnsOf}
      opened={shown === 'begun' ? 'working' : withCards ? withCards.key : undefined}
      // Whoever takes a vehicle on finds it among their own.
      onMoved={() => shown === 'unassigned' && setShown('begun')}
      actions={
        <>
          <Button data-testid="jobs-all" onClick={() => setShown(isMine ? 'all' : 'mine')}>
            {isMine ? 'Semua' : 'Punya saya'}
          </Button>
          {actions}
        </>
      }
    />
  );
}
