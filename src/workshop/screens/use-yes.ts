import type { StatusChangeOutcome } from '../../service_orders/change-status.ts';
import { useIsWorkDone } from '../../service_orders/screens/use-new-work.tsx';
import { useOrderNotices } from '../../service_orders/screens/use-order-notices.tsx';

/** Notes what a customer agrees to. While the vehicle stands ready, somebody says first whether `undone` is still to be done. */
export function useYes() {
  const isWorkDone = useIsWorkDone();
  const { tellOfParts } = useOrderNotices();
  return async (
    undone: readonly string[],
    note: (isDone: boolean) => Promise<StatusChangeOutcome | null>,
  ): Promise<void> => {
    const outcome = await note(undone.length > 0 && (await isWorkDone(undone)));
    if (outcome) await tellOfParts(outcome, 'IN_PROGRESS');
  };
}
