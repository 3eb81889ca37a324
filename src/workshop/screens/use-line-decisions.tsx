import { useNavigator } from 'kovani_mobile_ui';
import { call } from '../../core/screens/call.ts';
import { useSupervisor } from '../../core/screens/use-supervisor.tsx';
import type { LineDecision } from '../estimates/line-decisions.ts';
import { DecisionChangeDialog } from './decision-change-dialog.tsx';

/** Notes what the customer says at the counter, and why where they had said something else before. */
export function useLineDecisions(
  orderId: string,
): (changes: readonly LineDecision[], isChangeOfMind: boolean) => Promise<unknown> {
  const { showDialog } = useNavigator();
  const withSupervisor = useSupervisor();
  return (changes, isChangeOfMind) =>
    isChangeOfMind
      ? showDialog(<DecisionChangeDialog orderId={orderId} changes={changes} />)
      : withSupervisor((approval) => call.workshop.recordLineDecisions(orderId, changes, 'IN_STORE', { approval }));
}
