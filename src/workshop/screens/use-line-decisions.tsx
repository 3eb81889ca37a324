import { useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { useSupervisor } from '../../screen_pieces/use-supervisor.tsx';
import type { StatusChangeOutcome } from '../../service_orders/change-status.ts';
import type { LineDecision } from '../estimates/line-decisions.ts';
import { DecisionChangeDialog } from './decision-change-dialog.tsx';
import { useYes } from './use-yes.ts';

/**
 * Notes what the customer says at the counter, and why where they had said something else before. `undone` is for a yes, as in
 * `useYes`.
 */
export function useLineDecisions(
  orderId: string,
): (changes: readonly LineDecision[], isChangeOfMind: boolean, undone?: readonly string[]) => Promise<void> {
  const { showDialog } = useNavigator();
  const withSupervisor = useSupervisor();
  const noteYes = useYes();
  return (changes, isChangeOfMind, undone = []) =>
    noteYes(undone, async (isDone) => {
      if (!isChangeOfMind) {
        return withSupervisor((approval) =>
          call.workshop.recordLineDecisions(orderId, changes, 'IN_STORE', { approval, isDone }),
        );
      }
      const dialog = <DecisionChangeDialog orderId={orderId} changes={changes} isDone={isDone} />;
      return (await showDialog<StatusChangeOutcome | null>(dialog)) ?? null;
    });
}
