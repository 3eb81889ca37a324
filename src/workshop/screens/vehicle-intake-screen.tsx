import { Screen, useClose, useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import { useCashCheck } from '../../cash/screens/use-cash-check.tsx';
import { AppError } from '../../core/errors.ts';
import { formatRupiah, groupThousands } from '../../core/formats.ts';
import { useCanPrint, usePrintOrShare } from '../../printing/screens/use-print-or-share.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { FormScreen } from '../../screen_pieces/form-screen.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { emptyIntake, type IntakeForm, intakeFromForm, vehicleOnForm } from '../intake-form.ts';
import type { IntakeStart } from '../intake-start.ts';
import { useOwnerCheck } from './intake-owner.tsx';
import { IntakeVehicle } from './intake-vehicle.tsx';
import { IntakeVisit } from './intake-visit.tsx';
import { fittingLines, IntakeWork } from './intake-work.tsx';

const title = 'Kendaraan masuk';

/** Takes a vehicle in, and closes with the id of its order. */
export function VehicleIntakeScreen() {
  const start = useRead(call.workshop.loadIntakeStart);
  return start ? <IntakeFields start={start} /> : <Screen title={title} />;
}

/** A regular may have been away for a year, but a digit too many is more likely. */
const farFromLastReading = 20_000;

function IntakeFields({ start }: { start: IntakeStart }) {
  const { mode, approveInStore, printsWorkOrder } = start;
  const close = useClose<string>();
  const { showDialog } = useNavigator();
  const ensureCanTakeCash = useCashCheck();
  const mayTakeMoney = useMay('sales.checkout');
  const [id] = useState(() => crypto.randomUUID());
  const canPrint = useCanPrint();
  const workOrder = usePrintOrShare(call.workshop.loadWorkOrder);

  const save = async (values: IntakeForm) => {
    const lines = await fittingLines(values.lines, vehicleOnForm(values, known).type);
    const isAsTold = lines.every(({ price }, index) => price === values.lines[index]?.price);
    if (mayTakeMoney && !isAsTold) {
      form.change({ lines });
      throw new AppError(
        'PRICE_CHANGED',
        'Belum disimpan: harga jasa / part baru saja berubah. Beri tahu pelanggan, lalu simpan lagi.',
      );
    }
    const request = intakeFromForm({ ...values, lines }, { known, mode, mayTakeMoney });
    const { odometer, deposit } = request;
    if (!(await checkOwner(request))) return;
    const last = known?.odometer ?? null;
    if (odometer !== null && last !== null && odometer > last + farFromLastReading) {
      const text = `KM ${groupThousands(odometer)} km, padahal terakhir ${groupThousands(last)} km. Sudah benar?`;
      if ((await showDialog<boolean>(<IsItRight title="KM naik jauh" text={text} />)) !== false) return;
    }
    const isAllPriced = !lines.some(({ line }) => line.needsPrice);
    if (deposit && isTotalKnown && isAllPriced && deposit.amount > total) {
      const text = `Estimasinya ${formatRupiah(total)}.`;
      const title = `DP ${formatRupiah(deposit.amount)}?`;
      if ((await showDialog<boolean>(<IsItRight title={title} text={text} />)) !== false) return;
    }
    const asksForCard = values.freeService === null && lookup?.known?.stampCard.isUnused === true;
    const freeService = asksForCard ? await showDialog<boolean>(fullCardQuestion) : request.freeService;
    if (freeService === undefined) return;
    if (asksForCard) form.change({ freeService });
    if (deposit?.method === 'CASH' && !(await ensureCanTakeCash())) return;
    const orderId = await call.workshop.postVehicleIntake({ ...request, freeService });
    if (canPrint && printsWorkOrder) void workOrder.run(orderId);
    close(orderId);
  };
  const form = useForm<IntakeForm>(emptyIntake(id, mode, approveInStore), save, {
    draft: 'vehicle-intake',
    about: ({ plate, customer, ownerName }) => [plate, customer?.name ?? ownerName].filter(Boolean).join(' · '),
    alwaysAsks: true,
  });
  const checkOwner = useOwnerCheck(form);
  const { values } = form;
  const lookup = useRead(call.workshop.lookUpPlate, values.plate);
  const known = lookup?.known?.vehicle ?? null;

  const total = useLinesTotal(values, known?.customer_id ?? null);
  // What a full stamp card takes off is worked out with the order.
  const isTotalKnown = total >= 1 && !values.freeService;
  return (
    <FormScreen
      title={title}
      form={form}
      submitLabel={mayTakeMoney && isTotalKnown ? `Simpan · ${formatRupiah(total)}` : 'Simpan'}
      submitId="entry-save"
      submitSx={{ minHeight: 60, fontSize: '1.125rem', fontWeight: 700 }}
      // What is known of the former plate isn't about this one.
      isReady={lookup?.plate === values.plate}
    >
      <IntakeVehicle form={form} lookup={lookup} />
      <IntakeVisit form={form} start={start} known={known} />
      <IntakeWork form={form} start={start} known={known} />
    </FormScreen>
  );
}

/** With tax and whatever else the customer will read on the estimate. */
function useLinesTotal({ lines, customer }: IntakeForm, ownerId: string | null): number {
  const priced = lines.filter(({ line }) => !line.needsPrice);
  const cart = priced.map(({ line, price }, index) => ({
    key: `${index}`,
    variantId: line.variantId ?? '',
    qtyMilli: line.qtyMilli,
    priceOverride: line.unitPrice ?? price,
  }));
  const quote = { lines: cart, customerId: customer?.id ?? ownerId, agreedBefore: true, forLater: true };
  return useRead(call.catalog.quoteCart, quote)?.grandTotal ?? 0;
}

const fullCardQuestion = (
  <ConfirmDialog title="Kartu cap penuh. Servis kali ini gratis?" cancelLabel="Tidak" confirmLabel="Ya, gratis" />
);

/** About a number that looks mistyped. The main answer is to look again: who is tired taps that. */
const IsItRight = ({ title, text }: { title: string; text: string }) => (
  <ConfirmDialog title={title} text={text} cancelLabel="Benar" confirmLabel="Periksa lagi" />
);
