import type { RequestContext } from '../core/request-context.ts';
import { hearOthers } from '../sync/catch-up.ts';
import { cashRecordingMode } from './cash-settings.ts';
import { keepShownDrawers } from './drawer-expenses.ts';
import { openShiftOfUser } from './shifts.ts';

/** Who has a shift of their own takes cash from that, and nobody else's. */
export const movesCashiersCash = (context: RequestContext): boolean =>
  cashRecordingMode(context.database) === 'SHIFT' && !openShiftOfUser(context);

/**
 * For operations that may move cash in a drawer: who has none of their own takes it from a cashier's, or brings it there,
 * and first hears which shifts were opened and closed on other phones a moment ago.
 */
export const afterHearingShifts =
  <Args extends unknown[], Result>(book: (context: RequestContext, ...args: Args) => Result) =>
  async (context: RequestContext, ...args: Args): Promise<Result> => {
    if (movesCashiersCash(context)) {
      keepShownDrawers(context);
      await hearOthers(context.services);
    }
    return book(context, ...args);
  };
