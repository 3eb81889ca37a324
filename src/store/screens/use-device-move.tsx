/*
 * Lets the user pick an outlet from a sheet and moves this device to it. The caller supplies the
 * outlets, and the current one carries the filled radio icon. The sheet answers with the whole
 * row, so the choice can be examined before the store is called. The message follows only a move
 * that succeeded.
 */
import RadioButtonChecked from '@mui/icons-material/RadioButtonChecked';
import RadioButtonUnchecked from '@mui/icons-material/RadioButtonUnchecked';
import { useNavigator } from 'kovani_mobile_ui';
import { outletLabel } from '../../core/outlets.ts';
import { call } from '../../screen_pieces/call.ts';
import { ChoiceSheet } from '../../screen_pieces/choice-sheet.tsx';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import type { OutletRow } from '../outlet-list.ts';

/** Asks for which outlet this device shall work from now on. Whoever works there then signs in anew. */
export function useDeviceMove() {
  const { showSheet } = useNavigator();
  const { showMessage } = useFeedback();
  return useAction(async (outlets: readonly OutletRow[]) => {
    const chosen = await showSheet<OutletRow>(
      <ChoiceSheet
        title="Pindahkan HP ini ke cabang"
        choices={outlets.map((outlet) => ({
          answer: outlet,
          icon: outlet.isDevice ? RadioButtonChecked : RadioButtonUnchecked,
          label: outletLabel(outlet),
        }))}
      />,
    );
    // A dismissed sheet and the outlet already in use both end here, without a call or a message.
    if (!chosen || chosen.isDevice) return;
    await call.store.moveDeviceOutlet(chosen.id);
    showMessage('Cabang HP ini diperbarui');
  });
}
