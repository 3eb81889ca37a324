import type { AppDatabase } from '../core/database/database.ts';
import { hasTable } from '../core/database/rows.ts';

/** Whether the sale "s" waits for the owner to void it, where there are such requests. */
export const isVoidRequestedSql = `s.status = 'COMPLETED' AND s.refunded_total = 0 AND EXISTS (
  SELECT 1 FROM approval_requests WHERE status = 'PENDING' AND ref_type = 'sale' AND ref_id = s.id)`;

/** The numbers of such sales of a shift: nobody can void them once it is closed. */
export const waitingVoids = (database: AppDatabase, shiftId: string): string[] =>
  hasTable(database, 'approval_requests')
    ? database
        .selectAll<{ number: string }>(
          `SELECT number FROM sales s WHERE shift_id = ? AND ${isVoidRequestedSql} ORDER BY at`,
          [shiftId],
        )
        .map(({ number }) => number)
    : [];
