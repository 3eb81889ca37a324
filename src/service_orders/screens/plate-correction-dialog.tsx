import Typography from '@mui/material/Typography';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { PlateField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import {
  completeApproval,
  emptyApproval,
  SupervisorApprovalPanel,
} from '../../screen_pieces/supervisor-approval-panel.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import type { VehicleHistory } from '../vehicles/vehicle-history.ts';
import { vehicleDescription } from '../vehicles/vehicle-text.ts';

/** Closes with the id that the vehicle has under its right plate. */
export function PlateCorrectionDialog({ vehicle: { id, plate } }: Pick<VehicleHistory, 'vehicle'>) {
  const close = useClose<string>();
  const { showMessage } = useFeedback();
  const needsApproval = !useMay('services.manage');
  const { showDialog } = useNavigator();
  const form = useForm({ plate, approval: emptyApproval }, async (values) => {
    const approval = needsApproval ? completeApproval(values.approval) : null;
    const { known } = await call.workshop.lookUpPlate(values.plate);
    if (known && known.vehicle.id !== id && !(await showDialog<boolean>(<JoinQuestion {...known.recent} />))) return;
    const corrected = await call.serviceOrders.correctPlate(id, values.plate, approval);
    const { movedOrders } = corrected;
    showMessage(movedOrders === 0 ? 'Plat diubah' : `Plat diubah · ${movedOrders} riwayat ikut pindah`);
    close(corrected.id);
  });
  return (
    <FormDialog form={form} title="Ubah plat" submitLabel="Simpan" submitId="plate-change-save">
      <Typography>
        Untuk plat yang salah ketik. Riwayat servis {plate.replaceAll(' ', '\u00a0')} ikut pindah ke plat yang benar.
      </Typography>
      <PlateField label="Plat yang benar" {...form.field('plate')} />
      {needsApproval && <SupervisorApprovalPanel reason="Mengubah plat perlu persetujuan supervisor." form={form} />}
    </FormDialog>
  );
}

/** One customer's vehicle would become another's. */
const JoinQuestion = ({ vehicle, owner }: Pick<VehicleHistory, 'vehicle' | 'owner'>) => (
  <ConfirmDialog
    title={`Plat ${vehicle.plate} sudah ada`}
    text={`${vehicleDescription(vehicle)}
Pemilik: ${owner?.name ?? 'belum diisi'}

Bila dilanjutkan, keduanya menjadi satu kendaraan dan tidak bisa dipisahkan lagi.`}
    confirmLabel="Gabungkan"
    isDangerous
    ids={{ text: 'plate-known', confirm: 'plate-join' }}
  />
);
