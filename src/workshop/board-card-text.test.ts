import { expect, test } from 'vitest';
import { boardTimeText, nextBoardStatus, openQuestionsText } from './board-card-text.ts';
import type { BoardCard } from './workshop-board.ts';

const motorcycle: BoardCard = {
  id: '1',
  number: 'WO-1',
  kind: 'WORKSHOP',
  status: 'RECEIVED',
  receivedAt: '2026-01-05T01:05:00.000Z',
  promisedAt: null,
  isOverdue: false,
  plate: 'B 1234 XYZ',
  brand: null,
  model: null,
  complaint: '',
  queueNo: null,
  bay: null,
  vehicleClass: 'MOTOR',
  lineSummary: '',
  staffNames: [],
  daysIn: 0,
  queuePosition: 0,
  awaitingApprovalCount: 0,
  needsPriceCount: 0,
  requestedParts: null,
  answer: null,
  isAgreed: false,
  newWork: [],
  isUntold: false,
};

test.each<[change: Partial<BoardCard>, text: string]>([
  [{}, 'Berikutnya · Datang 08:05'],
  [{ queuePosition: 2 }, '2 kendaraan di depan · Datang 08:05'],
  [{ queuePosition: null, daysIn: 3 }, 'Datang 05/01 08:05'],
  [{ vehicleClass: 'CAR' }, 'Masuk hari ini 08:05'],
  [{ vehicleClass: 'CAR', daysIn: 1, bay: 'Lift 2' }, 'Menginap 1 hari · Lift 2'],
  [{ queuePosition: null, promisedAt: '2026-01-06T09:30:00.000Z' }, 'Datang 08:05 · janji 06/01 16:30'],
  [{ queuePosition: null, promisedAt: '2026-01-06T09:30:00.000Z', status: 'READY' }, 'Datang 08:05'],
])('a job with %o says "%s"', (change, text) => {
  expect(boardTimeText({ ...motorcycle, ...change })).toBe(text);
});

test('a job moves on by a tap as soon as it waits for nobody but the mechanic', () => {
  const next = (kind: string, isAgreed = false) =>
    ['RECEIVED', 'ESTIMATE', 'APPROVED', 'IN_PROGRESS', 'WAITING_PARTS', 'READY'].map((status) =>
      nextBoardStatus({ kind, status, isAgreed, newWork: [] }),
    );
  expect(next('WORKSHOP')).toEqual([null, null, 'IN_PROGRESS', 'READY', 'READY', null]);
  expect(next('WORKSHOP', true)).toEqual(['IN_PROGRESS', 'IN_PROGRESS', 'IN_PROGRESS', 'READY', 'READY', null]);
  expect(next('WARRANTY')).toEqual(['IN_PROGRESS', 'IN_PROGRESS', 'IN_PROGRESS', 'READY', 'READY', null]);
  const asked = { ...motorcycle, status: 'READY', newWork: ['Kampas rem'] };
  expect([nextBoardStatus(asked), openQuestionsText(asked)]).toEqual([
    'IN_PROGRESS',
    'Masih perlu dikerjakan? Kampas rem',
  ]);
});
