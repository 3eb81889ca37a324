import { useClose, useNavigator } from 'kovani_mobile_ui';
import type { SupervisorApproval } from '../core/approval.ts';
import { AppError } from '../core/errors.ts';
import { FormDialog } from './form-dialog.tsx';
import { completeApproval, emptyApproval, SupervisorApprovalPanel } from './supervisor-approval-panel.tsx';
import { useForm } from './use-form.ts';

/** What somebody does who may need a supervisor's word for it. */
type Work<Result> = (approval: SupervisorApproval | null) => Promise<Result>;

/**
 * Does something, and asks for a supervisor only when it is refused without one: whether it takes one depends on more than
 * a screen knows.
 */
export function useSupervisor(): <Result>(work: Work<Result>) => Promise<Result> {
  const { showDialog } = useNavigator();
  return async <Result,>(work: Work<Result>) => {
    try {
      return await work(null);
    } catch (error) {
      if (!(error instanceof AppError) || error.code !== 'APPROVAL_REQUIRED') throw error;
      const done = await showDialog<{ result: Result }>(<SupervisorDialog reason={`${error.message}.`} work={work} />);
      if (!done) throw new AppError('CANCELLED', 'Dibatalkan');
      return done.result;
    }
  };
}

function SupervisorDialog<Result>({ reason, work }: { reason: string; work: Work<Result> }) {
  const close = useClose<{ result: Result }>();
  const form = useForm({ approval: emptyApproval }, async ({ approval }) => {
    close({ result: await work(completeApproval(approval)) });
  });
  return (
    <FormDialog form={form} title="Perlu supervisor" submitLabel="Setujui" submitId="supervisor-approve">
      <SupervisorApprovalPanel reason={reason} form={form} />
    </FormDialog>
  );
}
