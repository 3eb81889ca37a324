import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useSupervisor } from '../../screen_pieces/use-supervisor.tsx';
import type { StatusChangeOutcome } from '../../service_orders/change-status.ts';
import type { LineDecision } from '../estimates/line-decisions.ts';

interface DecisionChangeDialogProps {
  orderId: string;
  changes: readonly LineDecision[];
  /** What the customer now agrees to needn't be done any more. */
  isDone: boolean;
}

/** For a customer who now says something else about a line. Closes with what `recordLineDecisions` gives. */
export function DecisionChangeDialog({ orderId, changes, isDone }: DecisionChangeDialogProps) {
  const close = useClose<StatusChangeOutcome | null>();
  const withSupervisor = useSupervisor();
  const form = useForm({ reason: '' }, async ({ reason }) => {
    const outcome = await withSupervisor((approval) =>
      call.workshop.recordLineDecisions(orderId, changes, 'IN_STORE', { reason, approval, isDone }),
    );
    close(outcome);
  });
  return (
    <FormDialog form={form} title="Ubah keputusan pelanggan" submitLabel="Simpan" submitId="decision-change-save">
      <TextField
        label="Alasan"
        placeholder="mis. part tidak cocok, atau pelanggan berubah pikiran"
        multiline
        autoFocus
        {...form.field('reason')}
        slotProps={{ htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'decision-reason' } }}
      />
    </FormDialog>
  );
}
