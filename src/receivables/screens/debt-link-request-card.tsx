import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { useNavigator } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { errorMessageText, hasCode } from '../../core/errors.ts';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import type { PendingLinkRequest } from '../debt-book/link-requests.ts';
import { RejectReasonDialog } from './reject-reason-dialog.tsx';

interface DebtLinkRequestCardProps {
  request: PendingLinkRequest;
  /** Where requests of several people stand together. */
  showsName?: boolean;
}

/** Something that a debtor sent, with what can be decided about it. */
export function DebtLinkRequestCard({ request, showsName = false }: DebtLinkRequestCardProps) {
  const { id, kind, contactName, amount, at, note } = request;
  const mayDecide = useMay('finance.manage');
  const isProof = kind === 'PROOF';
  const title = isProof ? `Bukti transfer ${formatRupiah(amount)}` : 'Minta datanya dihapus';
  const Decision = isProof ? ProofDecision : EraseDecision;
  return (
    <Card data-testid={`inbox-${id}`} sx={{ p: 2 }}>
      <Typography sx={{ fontWeight: 600 }}>{showsName ? `${contactName} · ${title}` : title}</Typography>
      <Typography variant="body2" color="textSecondary" sx={{ overflowWrap: 'anywhere' }}>
        {[formatDayMonthTime(at), isProof && note].filter(Boolean).join(' · ')}
      </Typography>
      {isProof && <Typography sx={{ mt: 1 }}>Cek dulu di rekening Anda, lalu Terima atau Tolak.</Typography>}
      {mayDecide ? (
        <Decision request={request} />
      ) : (
        <Typography variant="body2" color="textSecondary" sx={{ mt: 1 }}>
          {isProof ? 'Pemilik atau admin yang menerima bukti transfer.' : 'Pemilik yang menghapus data kontak.'}
        </Typography>
      )}
    </Card>
  );
}

function ProofDecision({ request: { id, contactName, amount } }: { request: PendingLinkRequest }) {
  const { showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const take = (isExcessAgreed: boolean) => call.receivables.decideTransferProof(id, true, '', isExcessAgreed);
  const askAboutExcess = async (error: unknown) => {
    if (!hasCode(error, 'OVERPAY')) throw error;
    const isAgreed = await showDialog<boolean>(
      <ConfirmDialog
        title={errorMessageText(error)}
        text={`Lebihnya menjadi saldo ${contactName}.`}
        confirmLabel="Ya, terima semua"
        ids={{ confirm: 'excess-confirm' }}
      />,
    );
    return isAgreed ? take(true) : null;
  };
  const accept = useAction(async () => {
    const rest = await take(false).catch(askAboutExcess);
    if (rest === null) return;
    showMessage(`Diterima ${formatRupiah(amount)}. Sisa ${contactName} ${formatRupiah(rest)}.`);
  });
  return (
    <Stack direction="row" sx={{ gap: 1, mt: 1.5, '& > *': { flex: 1 } }}>
      <Button
        variant="outlined"
        disabled={accept.busy}
        data-testid={`inbox-reject-${id}`}
        onClick={() => showDialog(<RejectReasonDialog requestId={id} amount={amount} />)}
      >
        Tolak
      </Button>
      <Button
        variant="contained"
        disabled={accept.busy}
        data-testid={`inbox-accept-${id}`}
        onClick={() => accept.run()}
      >
        Terima
      </Button>
    </Stack>
  );
}

function EraseDecision({ request: { id, contactId, contactName } }: { request: PendingLinkRequest }) {
  const { showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const erase = useAction(async () => {
    const isSure = await showDialog<boolean>(
      <ConfirmDialog
        title={`Hapus data ${contactName}?`}
        text={
          'Nama diganti "Kontak (dihapus)", nomor HP dan tautan rincian dihapus. Jumlah utang tetap tercatat di buku Anda.'
        }
        cancelLabel="Nanti"
        confirmLabel="Hapus data kontak"
        isDangerous
        ids={{ confirm: 'erase-confirm' }}
      />,
    );
    if (!isSure) return;
    const rest = await call.receivables.eraseDebtContactData(contactId, id);
    showMessage(
      rest < 1 ? 'Data kontak dihapus.' : `Data kontak dihapus. Sisa ${formatRupiah(rest)} tetap tercatat tanpa nama.`,
    );
  });
  return (
    <Button
      variant="outlined"
      color="error"
      fullWidth
      disabled={erase.busy}
      data-testid={`inbox-erase-${id}`}
      onClick={() => erase.run()}
      sx={{ mt: 1.5 }}
    >
      Hapus data kontak
    </Button>
  );
}
