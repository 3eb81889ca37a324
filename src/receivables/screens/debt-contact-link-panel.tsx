import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { call } from '../../screen_pieces/call.ts';
import { useMay } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import type { DebtAgreement } from '../debt-book/debt-agreements.ts';
import type { DebtContactPanelState } from '../debt-book/debt-contact-panel.ts';
import { debtShortDateText } from '../debt-book/debt-times.ts';
import { DebtLinkRequestCard } from './debt-link-request-card.tsx';

/** What a customer has answered on the page with their debts. */
export function DebtContactLinkPanel({ state, name }: { state: DebtContactPanelState; name: string }) {
  const { contactId, agreement, isDisputed, remindStoppedAt, requests } = state;
  return (
    <Stack sx={{ gap: 1, my: 2 }}>
      {agreement && <Typography data-testid="link-mark">{agreementText(name, agreement)}</Typography>}
      {isDisputed && <Dispute contactId={contactId} />}
      {remindStoppedAt && (
        <Typography data-testid="link-stopped">
          {name} minta berhenti diingatkan sejak {debtShortDateText(remindStoppedAt)}. Tombol pengingat mati untuk
          kontak ini.
        </Typography>
      )}
      {requests.map((request) => (
        <DebtLinkRequestCard key={request.id} request={request} />
      ))}
    </Stack>
  );
}

function agreementText(name: string, { agreed, at, reason }: DebtAgreement): string {
  const mark = `${name} menandai ${agreed ? 'Sesuai' : 'Tidak sesuai'}, ${debtShortDateText(at)}`;
  return agreed || !reason ? `${mark}.` : `${mark}: "${reason}".`;
}

function Dispute({ contactId }: { contactId: string }) {
  const discuss = useAction(call.receivables.markDebtDiscussed);
  if (!useMay('finance.manage')) {
    return <Typography>Pengingat ditahan sampai pemilik menandai Sudah dibicarakan.</Typography>;
  }
  return (
    <Button
      variant="outlined"
      disabled={discuss.busy}
      data-testid="link-discussed"
      onClick={() => discuss.run(contactId)}
    >
      Sudah dibicarakan
    </Button>
  );
}
