import Split from '@mui/icons-material/CallSplit';
import Remove from '@mui/icons-material/DeleteOutlined';
import Edit from '@mui/icons-material/EditOutlined';
import Mechanic from '@mui/icons-material/EngineeringOutlined';
import Arrived from '@mui/icons-material/Inventory2Outlined';
import Catalogue from '@mui/icons-material/ListAltOutlined';
import OrderPart from '@mui/icons-material/LocalShippingOutlined';
import Decline from '@mui/icons-material/ThumbDownOutlined';
import Approve from '@mui/icons-material/ThumbUpOutlined';
import Button from '@mui/material/Button';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { namesIn } from '../../core/texts.ts';
import type { FreeLine } from '../../pos/order-line-entry.ts';
import { FreeLineDialog, LineEditDialog } from '../../pos/screens/order-line-dialogs.tsx';
import { call } from '../../screen_pieces/call.ts';
import { type Choice, ChoiceSheet } from '../../screen_pieces/choice-sheet.tsx';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useMayCall } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useSupervisor } from '../../screen_pieces/use-supervisor.tsx';
import { lineTotal } from '../../service_orders/bill/line-totals.ts';
import type { OrderLineChanges } from '../../service_orders/change-order-lines.ts';
import type { OrderLine } from '../../service_orders/order-records.ts';
import { useDeliveryCheck } from '../../service_orders/screens/use-delivery-check.ts';
import type { EstimateLine, OrderLineAction } from '../order-estimate.ts';
import type { ServiceOrderView } from '../order-view.ts';
import { type PickedLine, pickedFreeLine } from '../picked-line.ts';
import { AddServicePartScreen } from './add-service-part-screen.tsx';
import { useLineDecisions } from './use-line-decisions.tsx';
import { useMechanicPicker } from './use-mechanic-picker.tsx';
import { usePartOrders } from './use-part-orders.tsx';

/** Opens the sheet of what can be done with a line, and does it. */
export function useLineActions({ id: orderId, details }: ServiceOrderView): (line: EstimateLine) => void {
  const { showSheet, showDialog, push } = useNavigator();
  const { showMessage } = useFeedback();
  const pickMechanic = useMechanicPicker();
  const { orderPart, partArrived } = usePartOrders(orderId);
  const mayPick = useMayCall()(call.workshop.loadLinePicker);
  const decide = useLineDecisions(orderId);
  const notesDeliveries = useDeliveryCheck();
  const withSupervisor = useSupervisor();
  const changeLines = (changes: OrderLineChanges) =>
    withSupervisor((approval) => call.serviceOrders.changeOrderLines(orderId, changes, approval));

  const pickLines = () => push<PickedLine[]>(<AddServicePartScreen vehicleType={details.vehicleType} />);

  /** What it is decides about stock and commission: somebody has to say so. */
  const priceFinding = async ({ line }: EstimateLine): Promise<void> => {
    const answer = await showDialog<FreeLine | 'catalogue'>(
      <FreeLineDialog finding={line}>{mayPick && <CatalogueButton />}</FreeLineDialog>,
    );
    if (!answer) return;
    const isFree = answer !== 'catalogue' && answer.unitPrice === 0;
    if (isFree && !(await showDialog<boolean>(<FreeQuestion description={answer.description} />))) return;
    const picked =
      answer === 'catalogue'
        ? await pickLines()
        : [pickedFreeLine(answer, await call.workshop.miscLineVariant(answer.kind))];
    if (!picked) return;
    const lines = picked.map((one) => one.line);
    await call.workshop.priceFinding(orderId, line.id, lines);
    if (answer === 'catalogue' && namesIn(line.description).length > 1) await addOthers(line);
  };

  /** What was picked has taken the finding's place, which may have named more. */
  const addOthers = async ({ description, staff_user_id: staffUserId }: OrderLine): Promise<void> => {
    while (await showDialog<boolean>(<OthersQuestion finding={description} />)) {
      const picked = await pickLines();
      if (picked) await changeLines({ add: picked.map(({ line }) => ({ ...line, staffUserId })) });
    }
  };
  const actions: Record<OrderLineAction, (line: EstimateLine) => Promise<unknown>> = {
    approve: async ({ line, formerTotal, isDeclined, isUndone }) => {
      const total = formerTotal === null ? undefined : await showSheet<number>(priceQuestion(line, formerTotal));
      if (formerTotal !== null && total === undefined) return;
      await decide([{ lineId: line.id, decision: 'APPROVED', total }], isDeclined, isUndone ? [line.description] : []);
    },
    decline: ({ line, wasAgreed }) => decide([{ lineId: line.id, decision: 'DECLINED' }], wasAgreed),
    edit: async (row) => {
      const { line, mayChangePrice, wholeUnit } = row;
      if (line.needs_price === 1) return priceFinding(row);
      const dialog = <LineEditDialog line={line} mayChangePrice={mayChangePrice} wholeUnit={wholeUnit} />;
      const entry = await showDialog<Pick<FreeLine, 'unitPrice' | 'qtyMilli'>>(dialog);
      if (!entry) return;
      const { unitPrice, qtyMilli } = entry;
      const isPriced = unitPrice !== line.unit_price;
      const becomesFree = isPriced && unitPrice === 0;
      if (becomesFree && !(await showDialog<boolean>(<FreeQuestion description={line.description} />))) return;
      // What stays as it was read may be another meanwhile: a colleague's price survives a new quantity.
      const change = {
        ...(qtyMilli !== line.qty_milli && { qtyMilli }),
        ...(isPriced && { unitPrice }),
      };
      await changeLines({ change: [{ id: line.id, ...change }] });
    },
    staff: async ({ line, mechanicId, partsAlong }) => {
      const staffUserId = await pickMechanic(`Mekanik · ${line.description}`, mechanicId);
      if (staffUserId === undefined) return;
      await changeLines({ change: [line.id, ...partsAlong].map((id) => ({ id, staffUserId })) });
    },
    split: async ({ line }) => {
      const secondId = await pickMechanic(`Mekanik kedua · ${line.description}`);
      if (secondId === undefined) return;
      await call.workshop.splitLine(orderId, line.id, secondId);
      showMessage('Pekerjaan dibagi dua mekanik');
    },
    order: ({ line }) => orderPart(line),
    arrived: ({ line }) => partArrived(line.id),
    remove: ({ line }) => changeLines({ remove: [line.id] }),
  };
  const open = useAction(async (row: EstimateLine) => {
    const isDelivered = row.isInCatalogue && row.actions.includes('arrived') && (await notesDeliveries());
    const choices = row.actions.map((action) => ({ answer: action, ...choiceFor(action, row, isDelivered) }));
    const chosen = await showSheet<OrderLineAction>(<ChoiceSheet title={row.line.description} choices={choices} />);
    if (!chosen) return;
    // The customer may have answered, or a colleague given it another price, while the sheet was open.
    const { estimate } = await call.workshop.loadServiceOrder(orderId);
    await actions[chosen](estimate.lines.find(({ line }) => line.id === row.line.id) ?? row);
  });
  return (row) => void open.run(row);
}

/** For customers who refused a higher price than the one to which they had agreed. */
const priceQuestion = (line: OrderLine, formerTotal: number) => (
  <ChoiceSheet
    title="Pelanggan setuju berapa?"
    choices={[
      {
        answer: formerTotal,
        icon: Approve,
        label: formatRupiah(formerTotal),
        hint: 'Sebelumnya setuju',
        id: 'yes-before',
      },
      {
        answer: lineTotal(line),
        icon: Approve,
        label: formatRupiah(lineTotal(line)),
        hint: 'Harga baru',
        id: 'yes-now',
      },
    ]}
  />
);

function CatalogueButton() {
  const close = useClose<'catalogue'>();
  return (
    <Button variant="outlined" startIcon={<Catalogue />} data-testid="finding-pick" onClick={() => close('catalogue')}>
      Pilih dari katalog
    </Button>
  );
}

const OthersQuestion = ({ finding }: { finding: string }) => (
  <ConfirmDialog
    title="Masih ada yang lain?"
    text={`Temuan mekanik: '${finding}'`}
    confirmLabel="Tambah lagi"
    cancelLabel="Sudah semua"
    ids={{ confirm: 'finding-more', cancel: 'finding-all' }}
  />
);

const FreeQuestion = ({ description }: { description: string }) => (
  <ConfirmDialog
    title="Gratis untuk pelanggan?"
    text={`Harganya Rp0: "${description}" dikerjakan, tapi tidak ditagih.`}
    confirmLabel="Ya, gratis"
    ids={{ confirm: 'line-free' }}
  />
);

function choiceFor(
  action: OrderLineAction,
  { line, wasAgreed }: EstimateLine,
  isDelivered: boolean,
): Omit<Choice<OrderLineAction>, 'answer'> {
  switch (action) {
    case 'approve':
      return { icon: Approve, label: 'Pelanggan setuju', id: 'line-approve' };
    case 'decline': {
      const hint = 'Tidak dikerjakan & tidak ditagih; muncul lagi saat plat diketik';
      return { icon: Decline, label: 'Pelanggan menolak', hint, id: 'line-decline' };
    }
    case 'edit': {
      const label = line.needs_price === 1 ? 'Beri harga' : 'Ubah harga / jumlah';
      const hint = wasAgreed ? 'Pelanggan ditanya lagi soal harga barunya' : null;
      return { icon: Edit, label, hint, id: 'line-edit' };
    }
    case 'staff':
      return { icon: Mechanic, label: 'Ganti mekanik', id: 'line-mechanic' };
    case 'split': {
      const hint = 'Dua mekanik mengerjakan, komisi jasanya dibagi dua';
      return { icon: Split, label: 'Bagi dengan mekanik lain', hint, id: 'line-split' };
    }
    case 'order': {
      const hint = 'Order menunggu part sampai barangnya datang';
      return { icon: OrderPart, label: 'Pesan part ke supplier (inden)', hint, id: 'line-order-part' };
    }
    case 'arrived': {
      const hint = isDelivered
        ? 'Belum ada di Terima barang? Catat di sana saja: stok dan order ini ikut beres.'
        : 'Tandai datang & kabari pelanggan lewat WA';
      return { icon: Arrived, label: 'Part sudah datang', hint, id: 'line-part-arrived' };
    }
    case 'remove':
      return { icon: Remove, label: 'Hapus item', id: 'line-remove' };
  }
}
