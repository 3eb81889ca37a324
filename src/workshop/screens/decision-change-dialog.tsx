import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { call } from '../../core/screens/call.ts';
import { FormDialog } from '../../core/screens/form-dialog.tsx';
import { useMay } from '../../core/screens/session.tsx';
import {
  completeApproval,
  emptyApproval,
  SupervisorApprovalPanel,
} from '../../core/screens/supervisor-approval-panel.tsx';
import { useForm } from '../../core/screens/use-form.ts';
import type { LineDecision } from '../estimates/line-decisions.ts';

interface DecisionChangeDialogProps {
  orderId: string;
  change: LineDecision;
  /** The channel of the answer that it takes back. */
  answeredVia: string;
}

/** For a customer who now says something else about a line. */
export function DecisionChangeDialog({ orderId, change, answeredVia }: DecisionChangeDialogProps) {
  const close = useClose();
  const needsSupervisor = !useMay('services.manage') && answeredVia === 'LINK';
  const form = useForm({ reason: '', approval: emptyApproval }, async ({ reason, approval }) => {
    await call.workshop.recordLineDecisions(orderId, [change], 'IN_STORE', {
      reason,
      approval: needsSupervisor ? completeApproval(approval) : null,
    });
    close();
  });
  return (
    <FormDialog form={form} title="Ubah keputusan pelanggan" submitLabel="Simpan" submitId="decision-change-save">
      <TextField
        label="Alasan"
        placeholder="mis. pelanggan berubah pikiran"
        multiline
        autoFocus
        {...form.field('reason')}
        slotProps={{ htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'decision-reason' } }}
      />
      {needsSupervisor && <SupervisorApprovalPanel reason="Pelanggan menjawab sendiri lewat tautan." form={form} />}
    </FormDialog>
  );
}
