/*
 * Opens the dialogs for counting the daily drawer, closing one's own shift and closing a cashier's
 * shift as owner, and reports each outcome. The dialogs read the expected cash themselves and
 * share one count dialog, differing in texts, save call and whether the count is final. What a
 * dialog returns after saving drives the message and the printed or shared recap. A dialog left
 * without a result ends the matter silently.
 */
import { useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import type { Row } from '../../core/schema/contract.ts';
import { useCanPrint, usePrintOrShare } from '../../printing/screens/use-print-or-share.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useSession } from '../../screen_pieces/session.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import { drawerCountResult } from '../count-result.ts';
import type { DailyDrawerCountResult } from '../drawer-count.ts';
import { expectedCashInDrawer } from '../drawer-figures.ts';
import type { OpenShiftInfo } from '../mode-change.ts';
import { CountDialog } from './count-dialog.tsx';
import { FirstCashDialog } from './first-cash-question.tsx';

/** The three occasions on which a drawer is counted. */
export function useDrawerCounts() {
  const session = useSession();
  const { showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const canPrint = useCanPrint();
  const recap = usePrintOrShare(call.cash.loadShiftRecap);
  return {
    openDailyDrawerCount: async () => {
      const result = await showDialog<DailyDrawerCountResult>(<DailyDrawerCount userName={session.name} />);
      if (!result) return;
      // The same recap call serves daily drawers and shifts; here it gets the drawer's id, below
      // the shift's.
      const printRecap = () => recap.run(result.drawerId);
      showMessage(result.text, { action: { label: 'Cetak rekap', run: printRecap } });
    },
    openOwnShiftClose: async () => {
      const closed = await showDialog<Row<'shifts'>>(<OwnShiftCount />);
      if (!closed) return;
      const printRecap = () => recap.run(closed.id);
      // Others may have explained a difference since it was read here.
      const text = `Shift ditutup. ${shiftDifferenceText(closed.expected_cash ?? 0, closed.counted_cash ?? 0)}`;
      if (canPrint) {
        showMessage(text);
        // Printing follows the message, so the user learns that the shift is closed before the
        // printer is tried.
        await printRecap();
      } else {
        // Sharing needs a tap of its own: the one that closed the shift was too long ago.
        showMessage(text, { seconds: 10, action: { label: 'Bagikan rekap', run: printRecap } });
      }
    },
    openOwnerShiftClose: async (shift: OpenShiftInfo) => {
      const closed = await showDialog(<CashierShiftCount shift={shift} ownerName={session.name} />);
      // No recap is offered here, unlike in the other two cases.
      if (closed) showMessage(`Shift ${shift.userName} ditutup`);
    },
  };
}

const presentCash = 'Uang yang ada sekarang';

function DailyDrawerCount({ userName }: { userName: string }) {
  const drawer = useRead(call.cash.loadDrawerToday);
  // Null means there is nothing to confirm. An amount of 0 isn't null and still brings up the
  // question. Once a later read yields null, the count takes the question's place in the same
  // dialog.
  const firstCash = drawer?.firstCashToConfirm ?? null;
  if (firstCash !== null) return <FirstCashDialog expected={firstCash} hasBegun={drawer?.current !== null} />;
  return (
    <CountDialog
      title="Hitung uang laci"
      expected={drawer?.cashInDrawer}
      amountLabel={presentCash}
      saveLabel="Simpan"
      differenceText={(expected, counted) => drawerCountResult(expected, counted, userName).text}
      save={call.cash.countDailyDrawer}
    />
  );
}

function OwnShiftCount() {
  // Advice and expected cash exist just for an open shift. Until the read arrives, or if it shows
  // another kind of page, both are passed as undefined rather than as a misleading 0.
  const page = useRead(call.cash.loadShiftScreen);
  return (
    <CountDialog
      title="Tutup shift"
      explanation={page?.kind === 'OPEN_SHIFT' ? page.countAdvice : undefined}
      expected={page?.kind === 'OPEN_SHIFT' ? expectedCashInDrawer(page.summary) : undefined}
      amountLabel="Uang dihitung"
      saveLabel="Tutup shift"
      differenceText={shiftDifferenceText}
      isFinal
      save={call.cash.closeOwnShift}
    />
  );
}

function CashierShiftCount({ shift, ownerName }: { shift: OpenShiftInfo; ownerName: string }) {
  const { shiftId, userName } = shift;
  // The shift handed in may be older than the drawer's present state, so the same shift is looked
  // up in a new read. Its expected cash is preferred, with the one handed in used until the read
  // arrives or when the shift isn't in it.
  const known = useRead(call.cash.loadCashModeScreen)?.openShifts.find((open) => open.shiftId === shiftId);
  // Joined with the advice on a second line; filtering out a missing advice avoids an empty line
  // at the end.
  const closing = `Hitung uang shift ${userName}. Shift ditutup dengan catatan "Ditutup oleh Pemilik ${ownerName}".`;
  return (
    <CountDialog
      title={`Tutup shift ${userName}`}
      explanation={[closing, known?.countAdvice].filter(Boolean).join('\n')}
      expected={(known ?? shift).expectedCash}
      amountLabel={presentCash}
      saveLabel="Tutup shift"
      differenceText={(expected, counted) => drawerCountResult(expected, counted, userName).text}
      isFinal
      save={(counted, note) => call.cash.closeShiftByOwner(shiftId, counted, note)}
    />
  );
}

function shiftDifferenceText(expected: number, counted: number): string {
  // The sign is told in words and the amount without it: 500,000 expected and 480,000 counted
  // gives "kurang" with 20,000, while 510,000 counted gives "lebih" with 10,000. Equality has to
  // be handled first, or it would read as a surplus of 0.
  if (counted === expected) return 'Pas, tidak ada selisih';
  return `Selisih ${counted < expected ? 'kurang' : 'lebih'} ${formatRupiah(Math.abs(counted - expected))}`;
}
