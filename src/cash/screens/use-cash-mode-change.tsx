/*
 * Carries out a switch between the two ways of recording cash. The planned switch is checked
 * first, and the answer decides between doing nothing, failing, offering to close a shift that
 * blocks it, or asking for confirmation. Counting the drawer or closing a shift ends the run
 * without switching, so the owner has to start the change again afterwards. The texts at the
 * bottom tell what the switch will mean for the store at hand.
 */
import { useNavigator } from 'kovani_mobile_ui';
import { AppError } from '../../core/errors.ts';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { timeOfDayLabel } from '../business-day.ts';
import type { CashModePage } from '../drawer-screens.ts';
import type { OpenShiftInfo } from '../mode-change.ts';
import { type CashRecordingMode, cashModeLabels } from '../recording-mode.ts';
import { useDrawerCounts } from './use-drawer-counts.tsx';

/**
 * The part of the mode page that the confirmation needs; drawerToday is null when there is no
 * drawer for today.
 */
type Store = Pick<CashModePage, 'businessName' | 'drawerToday'>;

/** Leads the owner from one way of keeping the drawer to the other, past whatever stands in between. */
export function useCashModeChange() {
  const { showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const { openDailyDrawerCount, openOwnerShiftClose } = useDrawerCounts();
  return useAction(async (target: CashRecordingMode, store: Store) => {
    const check = await call.cash.checkCashModeSwitch(target);
    if (check.result === 'SAME') return;
    // Thrown so that the action treats it as a failure, with the check's own message, and not as a
    // finished change.
    if (check.result === 'FORBIDDEN') throw new AppError(check.result, check.message);
    if (check.result === 'BLOCKED') {
      // Takes the first blocker and relies on BLOCKED coming with at least one. The cast hides an
      // empty list from the type checker, so that must hold where the check is made.
      const oldest = check.blockers[0] as OpenShiftInfo;
      const closesShift = await showDialog<boolean>(
        <ConfirmDialog
          title="Belum bisa ganti"
          text={check.message}
          cancelLabel="Nanti"
          confirmLabel={`Tutup shift ${oldest.userName}`}
          ids={{ text: 'cash-mode-blocked', confirm: 'cash-mode-close-shift' }}
        />,
      );
      if (closesShift) await openOwnerShiftClose(oldest);
      // One run deals with one blocker. With two shifts open, closing the first ends here, and the
      // next attempt names the other.
      return;
    }
    // Counting first makes sense when a daily drawer exists and is about to be closed by the move
    // to shifts. In the other direction the cancel button keeps its default label and leads
    // nowhere.
    const canCount = store.drawerToday !== null && target === 'SHIFT';
    const isSure = await showDialog<boolean>(
      <ConfirmDialog
        title={`Ganti ke ${cashModeLabels[target]}?`}
        text={target === 'NO_SHIFT' ? withoutShifts(store) : withShifts(store, check.suggestedOpening ?? 0)}
        cancelLabel={canCount ? 'Hitung dulu' : undefined}
        confirmLabel="Ganti"
        ids={{
          text: 'cash-mode-confirm',
          cancel: canCount ? 'cash-mode-count-first' : undefined,
          confirm: 'cash-mode-confirm-go',
        }}
      />,
    );
    // The cancel button doubles as "Hitung dulu", so an explicit false opens the count. Compared
    // strictly, because a dialog left without an answer shouldn't start one.
    if (isSure === false && canCount) await openDailyDrawerCount();
    if (isSure) {
      // The message follows the awaited call, so a failed change isn't announced as done.
      await call.cash.changeCashMode(target);
      showMessage(`Sekarang ${cashModeLabels[target]}`);
    }
  });
}

const withoutShifts = ({ businessName }: Store): string =>
  `Mulai sekarang semua uang masuk laci harian ${businessName}. Riwayat shift tetap ada di Laporan → Uang laci.`;

/**
 * The cash amount appears twice, as what the drawer closes with and as the suggested opening cash,
 * so both always agree. Without a drawer today it isn't used at all, which is why the caller can
 * pass 0 for a missing suggestion.
 */
function withShifts({ drawerToday }: Store, cash: number): string {
  if (!drawerToday) {
    return 'Kasir yang mau menerima uang perlu Buka shift. Riwayat laci harian tetap ada di Laporan → Uang laci.';
  }
  const { lastCountAt } = drawerToday;
  // Tells the owner whether the amount rests on a count: a drawer with no lastCountAt is described
  // as not counted yet.
  const count = lastCountAt ? `dihitung jam ${timeOfDayLabel(lastCountAt)}` : 'belum dihitung';
  return `Laci hari ini ditutup dengan uang ${formatRupiah(cash)} (${count}). Kasir yang mau menerima uang perlu Buka shift. Modal awal yang disarankan ${formatRupiah(cash)}.`;
}
