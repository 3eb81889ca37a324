import Alert from '@mui/material/Alert';
import Button from '@mui/material/Button';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useNewWorkCheck } from '../../service_orders/screens/use-new-work.tsx';
import { newWorkText } from '../board-card-text.ts';
import type { ServiceOrderView } from '../order-view.ts';

/** Tells what came after everything else was done, and lets somebody say whether it is still to be done. */
export function NewWorkNotice({ order: { id, status, canChange, estimate } }: { order: ServiceOrderView }) {
  const answer = useAction(useNewWorkCheck());
  const text = canChange && newWorkText(status, estimate.newWork);
  if (!text) return null;
  const isAsked = status === 'READY';
  return (
    <Alert
      severity="warning"
      data-testid="order-new-work"
      action={isAsked && <Button onClick={() => answer.run(id)}>Jawab</Button>}
    >
      {text}
    </Alert>
  );
}
