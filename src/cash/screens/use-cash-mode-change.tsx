import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogContentText from '@mui/material/DialogContentText';
import DialogTitle from '@mui/material/DialogTitle';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { AppError } from '../../core/errors.ts';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../core/screens/call.ts';
import { useFeedback } from '../../core/screens/feedback.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import type { UserSession } from '../../core/session.ts';
import { timeOfDayLabel } from '../business-day.ts';
import type { CashModeScreen } from '../drawer-screens.ts';
import type { OpenShiftInfo } from '../mode-change.ts';
import { type CashRecordingMode, cashModeLabels } from '../recording-mode.ts';
import { useDrawerCounts } from './use-drawer-counts.tsx';

type Store = Pick<CashModeScreen, 'businessName' | 'drawerToday'>;

/** Leads the owner from one way of keeping the drawer to the other, past whatever stands in between. */
export function useCashModeChange(session: UserSession) {
  const { showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const { countDailyDrawer, closeShiftOf } = useDrawerCounts(session);
  return useAction(async (target: CashRecordingMode, store: Store) => {
    const check = await call.checkCashModeSwitch(target);
    if (check.result === 'SAME') return;
    if (check.result === 'FORBIDDEN') throw new AppError(check.result, check.message);
    if (check.result === 'BLOCKED') {
      const oldest = check.blockers[0] as OpenShiftInfo;
      const answer = await showDialog<Answer>(
        <ChoiceDialog
          id="cash-mode-blocked"
          title="Belum bisa ganti"
          text={check.message}
          choices={[
            { label: 'Nanti' },
            { label: `Tutup shift ${oldest.userName}`, answer: 'COUNT', id: 'cash-mode-close-shift' },
          ]}
        />,
      );
      if (answer === 'COUNT') await closeShiftOf(oldest);
      return;
    }
    const answer = await showDialog<Answer>(
      <ChoiceDialog
        id="cash-mode-confirm"
        title={`Ganti ke ${cashModeLabels[target]}?`}
        text={target === 'NO_SHIFT' ? withoutShifts(store) : withShifts(store, check.suggestedOpening ?? 0)}
        choices={[
          store.drawerToday && target === 'SHIFT'
            ? { label: 'Hitung dulu', answer: 'COUNT', id: 'cash-mode-count-first' }
            : { label: 'Batal' },
          { label: 'Ganti', answer: 'CHANGE', id: 'cash-mode-confirm-go' },
        ]}
      />,
    );
    if (answer === 'COUNT') await countDailyDrawer();
    if (answer === 'CHANGE') {
      await call.changeCashMode(target);
      showMessage(`Sekarang ${cashModeLabels[target]}`);
    }
  });
}

const withoutShifts = ({ businessName }: Store): string =>
  `Mulai sekarang semua uang masuk laci harian ${businessName}. Riwayat shift tetap ada di Laporan → Uang laci.`;

function withShifts({ drawerToday }: Store, cash: number): string {
  if (!drawerToday) {
    return 'Kasir yang mau menerima uang perlu Buka shift. Riwayat laci harian tetap ada di Laporan → Uang laci.';
  }
  const { lastCountAt } = drawerToday;
  const count = lastCountAt ? `dihitung jam ${timeOfDayLabel(lastCountAt)}` : 'belum dihitung';
  return `Laci hari ini ditutup dengan uang ${formatRupiah(cash)} (${count}). Kasir yang mau menerima uang perlu Buka shift. Modal awal yang disarankan ${formatRupiah(cash)}.`;
}

type Answer = 'COUNT' | 'CHANGE';

interface ChoiceDialogProps {
  id: string;
  title: string;
  text: string;
  /** The last one is what the user came for. */
  choices: readonly { label: string; answer?: Answer; id?: string }[];
}

function ChoiceDialog({ id, title, text, choices }: ChoiceDialogProps) {
  const close = useClose<Answer>();
  return (
    <>
      <DialogTitle>{title}</DialogTitle>
      <DialogContent>
        <DialogContentText data-testid={id}>{text}</DialogContentText>
      </DialogContent>
      <DialogActions>
        {choices.map((choice, index) => (
          <Button
            key={choice.label}
            data-testid={choice.id}
            variant={index === choices.length - 1 ? 'contained' : 'text'}
            onClick={() => close(choice.answer)}
          >
            {choice.label}
          </Button>
        ))}
      </DialogActions>
    </>
  );
}
