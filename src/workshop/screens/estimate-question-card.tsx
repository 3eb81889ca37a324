import ThumbUp from '@mui/icons-material/ThumbUpOutlined';
import Card from '@mui/material/Card';
import Typography from '@mui/material/Typography';
import { call } from '../../core/screens/call.ts';
import { SaveButton } from '../../core/screens/save-button.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import type { EstimateQuestion } from '../order-estimate.ts';

interface EstimateQuestionCardProps {
  orderId: string;
  question: EstimateQuestion;
}

/** What the customer still has to say, and the ways to note the answer. */
export function EstimateQuestionCard({ orderId, question }: EstimateQuestionCardProps) {
  const { awaiting, unpriced } = question;
  const approve = useAction(() => call.workshop.approveEstimate(orderId), 'Estimasi disetujui di tempat');
  return (
    <Card variant="outlined" data-testid="wo-approval" sx={{ p: 2, borderColor: 'warning.main' }}>
      <Typography sx={{ mb: 1.5, fontWeight: 700 }}>{questionText(question)}</Typography>
      <SaveButton
        fullWidth
        startIcon={<ThumbUp />}
        busy={approve.busy}
        disabled={unpriced > 0}
        data-testid="wo-approve-store"
        onClick={() => approve.run()}
      >
        {awaiting.length > 0 ? 'Setujui di tempat' : 'Setujui estimasi'}
      </SaveButton>
    </Card>
  );
}

function questionText({ awaiting, unpriced }: EstimateQuestion): string {
  if (unpriced > 0) return `${unpriced} temuan belum diberi harga — ketuk itemnya untuk memberi harga.`;
  if (awaiting.length > 0) return `${awaiting.length} item menunggu keputusan pelanggan`;
  return 'Pelanggan sudah menjawab — setujui estimasi untuk mulai dikerjakan';
}
