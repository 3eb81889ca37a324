import Split from '@mui/icons-material/CallSplit';
import Remove from '@mui/icons-material/DeleteOutlined';
import Edit from '@mui/icons-material/EditOutlined';
import Mechanic from '@mui/icons-material/EngineeringOutlined';
import { useNavigator } from 'kovani_mobile_ui';
import { call } from '../../core/screens/call.ts';
import { type Choice, ChoiceSheet } from '../../core/screens/choice-sheet.tsx';
import { useFeedback } from '../../core/screens/feedback.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import type { FreeLine } from '../../pos/order-line-entry.ts';
import { LineEditDialog } from '../../pos/screens/order-line-dialogs.tsx';
import type { EstimateLine, OrderLineAction } from '../order-estimate.ts';
import { useMechanicPicker } from './use-mechanic-picker.tsx';

/** Opens the sheet of what can be done with a line, and does it. */
export function useLineActions(orderId: string): (line: EstimateLine) => void {
  const { showSheet, showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const pickMechanic = useMechanicPicker();
  const { changeOrderLines } = call.serviceOrders;

  const actions: Record<OrderLineAction, (line: EstimateLine) => Promise<unknown>> = {
    edit: async ({ line, mayChangePrice }) => {
      const dialog = <LineEditDialog line={line} mayChangePrice={mayChangePrice} />;
      const entry = await showDialog<Pick<FreeLine, 'unitPrice' | 'qtyMilli'>>(dialog);
      if (entry) await changeOrderLines(orderId, { change: [{ id: line.id, ...entry }] });
    },
    staff: async ({ line }) => {
      const staffUserId = await pickMechanic(`Mekanik · ${line.description}`, line.staff_user_id);
      if (staffUserId !== undefined) await changeOrderLines(orderId, { change: [{ id: line.id, staffUserId }] });
    },
    split: async ({ line }) => {
      const secondId = await pickMechanic(`Mekanik kedua · ${line.description}`);
      if (secondId === undefined) return;
      await call.workshop.splitLine(orderId, line.id, secondId);
      showMessage('Pekerjaan dibagi dua mekanik');
    },
    remove: ({ line }) => changeOrderLines(orderId, { remove: [line.id] }),
  };
  const open = useAction(async (row: EstimateLine) => {
    const choices = row.actions.map((action) => ({ answer: action, ...choiceFor(action, row) }));
    const chosen = await showSheet<OrderLineAction>(<ChoiceSheet title={row.line.description} choices={choices} />);
    if (chosen) await actions[chosen](row);
  });
  return (row) => void open.run(row);
}

function choiceFor(action: OrderLineAction, { line }: EstimateLine): Omit<Choice<OrderLineAction>, 'answer'> {
  switch (action) {
    case 'edit': {
      const label = line.needs_price === 1 ? 'Beri harga' : 'Ubah harga / jumlah';
      return { icon: Edit, label, id: 'line-edit' };
    }
    case 'staff':
      return { icon: Mechanic, label: 'Ganti mekanik', id: 'line-mechanic' };
    case 'split': {
      const hint = 'Dua mekanik mengerjakan, komisi dibagi dua';
      return { icon: Split, label: 'Bagi dengan mekanik lain', hint, id: 'line-split' };
    }
    case 'remove':
      return { icon: Remove, label: 'Hapus item', id: 'line-remove' };
  }
}
