import Chat from '@mui/icons-material/ChatOutlined';
import Phone from '@mui/icons-material/PhoneOutlined';
import Decline from '@mui/icons-material/ThumbDownOutlined';
import ThumbUp from '@mui/icons-material/ThumbUpOutlined';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { type ReactNode, useEffect, useState } from 'react';
import { call } from '../../screen_pieces/call.ts';
import { SaveButton } from '../../screen_pieces/save-button.tsx';
import { type Action, useAction } from '../../screen_pieces/use-action.ts';
import type { AnswerChannel } from '../estimates/line-decisions.ts';
import type { EstimateQuestion } from '../order-estimate.ts';
import { useEstimateSending } from './use-estimate-sending.tsx';
import { useLineDecisions } from './use-line-decisions.tsx';
import { useYes } from './use-yes.ts';

interface EstimateQuestionCardProps {
  orderId: string;
  question: EstimateQuestion;
}

/** What the customer still has to say, and the ways to ask and to note the answer. */
export function EstimateQuestionCard({ orderId, question }: EstimateQuestionCardProps) {
  const { awaiting, unpriced } = question;
  const approve = useApproval(orderId, question, 'IN_STORE', 'Estimasi disetujui di tempat');
  const isMoving = useJustChanged(JSON.stringify(question));
  return (
    <Card
      variant="outlined"
      data-testid="wo-approval"
      sx={{ p: 2, borderColor: 'warning.main', pointerEvents: isMoving ? 'none' : undefined }}
    >
      <Typography sx={{ mb: 1.5, fontWeight: 700 }}>{questionText(question)}</Typography>
      <SaveButton
        fullWidth
        // The red one below moves the order on.
        color="secondary"
        startIcon={<ThumbUp />}
        busy={approve.busy}
        disabled={unpriced > 0}
        data-testid="wo-approve-store"
        onClick={() => approve.run()}
      >
        Setujui di tempat
      </SaveButton>
      {awaiting.length > 0 && <OtherAnswers orderId={orderId} question={question} />}
    </Card>
  );
}

/** Notes a yes to everything that waits for one. */
function useApproval(orderId: string, { undone }: EstimateQuestion, channel: AnswerChannel, successText: string) {
  const noteYes = useYes();
  return useAction(
    () => noteYes(undone, (isDone) => call.workshop.approveEstimate(orderId, channel, isDone)),
    successText,
  );
}

/** A colleague's new line pushes the buttons away from under a finger, and the next one would say the opposite. */
function useJustChanged(question: string): boolean {
  const [seen, setSeen] = useState('');
  useEffect(() => {
    const timer = setTimeout(() => setSeen(question), 500);
    return () => clearTimeout(timer);
  }, [question]);
  return seen !== question;
}

/** For customers who don't stand here, or don't want everything. */
function OtherAnswers({ orderId, question }: EstimateQuestionCardProps) {
  const { awaiting, unpriced, wasAgreed } = question;
  const approve = useApproval(orderId, question, 'PHONE', 'Persetujuan lewat telepon dicatat');
  const decide = useLineDecisions(orderId);
  const decline = useAction(() =>
    decide(
      awaiting.map((lineId) => ({ lineId, decision: 'DECLINED' })),
      wasAgreed,
    ),
  );
  const send = useEstimateSending(orderId);
  return (
    <Stack sx={{ gap: 1, mt: 1 }}>
      <AnswerButton id="wo-approve-phone" icon={<Phone />} action={approve} disabled={unpriced > 0}>
        Pelanggan setuju lewat telepon
      </AnswerButton>
      <AnswerButton id="wo-decline-rest" icon={<Decline />} action={decline}>
        Tolak sisanya
      </AnswerButton>
      <AnswerButton id="wo-send-wa" icon={<Chat />} action={send}>
        Kirim estimasi lewat WA
      </AnswerButton>
      <Typography variant="body2" color="textSecondary">
        Setuju/tolak per item: ketuk itemnya.
      </Typography>
    </Stack>
  );
}

interface AnswerButtonProps {
  id: string;
  icon: ReactNode;
  action: Action<[], unknown>;
  disabled?: boolean;
  children: string;
}

const AnswerButton = ({ id, icon, action, disabled = false, children }: AnswerButtonProps) => (
  <Button
    variant="outlined"
    startIcon={icon}
    loading={action.busy}
    loadingPosition="start"
    disabled={disabled}
    data-testid={id}
    onClick={() => action.run()}
  >
    {children}
  </Button>
);

const questionText = ({ awaiting, unpriced, isUntold }: EstimateQuestion): string =>
  unpriced > 0
    ? `${unpriced} temuan belum diberi harga — ketuk itemnya untuk memberi harga.`
    : `${awaiting.length} item menunggu keputusan pelanggan${isUntold ? '. Pelanggan belum dikabari' : ''}`;
