import type { AppDatabase } from '../core/database/database.ts';
import { cashAtChainEnd, type DrawerChain } from './drawer-chain.ts';
import { type ClosedShift, lastClosedShift } from './shifts.ts';

/** With what an outlet's next daily drawer begins. */
export interface DrawerOpening {
  cash: number;
  /** The cashier's shift that left this cash; null where it is that of the last daily drawer. */
  shift: ClosedShift | null;
}

/** Cashiers who had shifts since the last daily drawer have counted what is there: its own cash is long gone. */
export function nextDrawerOpening(database: AppDatabase, locationId: string, chain: DrawerChain): DrawerOpening {
  const last = [...chain.values()].at(-1);
  const isGoingOn = last?.closedAt === null;
  const shift = isGoingOn ? null : lastClosedShift(database, locationId, last?.closedAt ?? '');
  return { cash: shift?.countedCash ?? cashAtChainEnd(chain), shift };
}
