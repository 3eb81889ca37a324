import Card from '@mui/material/Card';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { SectionHeader, useClose, useNavigator } from 'kovani_mobile_ui';
import { AppError, validationError } from '../../core/errors.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { CheckRow } from '../../screen_pieces/fields.tsx';
import { FormScreen } from '../../screen_pieces/form-screen.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { odometerFromForm, wholeNumberFromField } from '../odometer.ts';
import { checkProblem } from '../warranty/check-claim.ts';
import { ClaimedPiecesDialog } from './claimed-pieces-dialog.tsx';
import { OdometerFields } from './odometer-fields.tsx';

interface WarrantyClaimScreenProps {
  vehicleId: string;
  /** What somebody has typed of the visit already. */
  odometer?: string;
  problem?: string;
}

/** Takes back work that is under warranty. Closes with the id of its new order. */
export function WarrantyClaimScreen({ vehicleId, odometer = '', problem = '' }: WarrantyClaimScreenProps) {
  const close = useClose<string>();
  const { showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const lastKm = useRead(call.workshop.lastOdometer, vehicleId, null) ?? null;
  const start = { odometer, odometerIsReset: false, odometerReason: '', problem, chosen: [] as string[] };
  const form = useForm(start, async ({ problem, ...reading }) => {
    if (chosen.length === 0) throw validationError('Pilih item yang diklaim');
    checkProblem(problem);
    const claim = { vehicleId, problem, ...odometerFromForm(reading, lastKm) };
    const several = chosen.filter(({ pieces }) => pieces > 1);
    const qtyMilli =
      several.length === 0 ? {} : await showDialog<Record<string, number>>(<ClaimedPiecesDialog lines={several} />);
    if (!qtyMilli) throw new AppError('CANCELLED', 'Dibatalkan');
    const lineIds = chosen.map(({ id }) => id);
    const { id, number } = await call.workshop.createWarrantyClaim({ ...claim, lineIds, qtyMilli });
    close(id);
    showMessage(`Klaim garansi ${number} dibuat — gratis untuk pelanggan`);
  });
  const { values } = form;
  const km = wholeNumberFromField(values.odometer);
  const lines = useRead(call.workshop.claimableLines, vehicleId, km);
  // A higher reading may end a warranty.
  const chosen = values.chosen.flatMap(
    (id) => lines?.find((line) => line.id === id && line.blockReason === null) ?? [],
  );
  const tick = (id: string, isTicked: boolean) => {
    const others = chosen.filter((line) => line.id !== id).map((line) => line.id);
    form.change({ chosen: isTicked ? [...others, id] : others });
  };
  return (
    <FormScreen title="Klaim garansi" form={form} submitLabel="Buat klaim garansi" submitId="claim-save" maxWidth={600}>
      <OdometerFields
        id="claim-km"
        label="KM sekarang"
        form={form}
        last={lastKm}
        hint="Garansi KM dicek dengan angka ini"
      />
      <SectionHeader title="Pilih item yang diklaim" />
      {lines?.length === 0 && <Typography>Belum ada servis bergaransi untuk kendaraan ini.</Typography>}
      {lines && lines.length > 0 && (
        <Card sx={{ px: 2, py: 1 }}>
          {lines.map(({ id, orderId, description, terms, blockReason }) => (
            <CheckRow
              key={id}
              id={`claim-line-${id}`}
              label={description}
              hint={terms}
              problem={blockReason}
              checked={chosen.some((line) => line.id === id)}
              disabled={blockReason !== null || (chosen[0] !== undefined && chosen[0].orderId !== orderId)}
              onChange={(isTicked) => tick(id, isTicked)}
            />
          ))}
        </Card>
      )}
      {lines && (
        <Typography variant="body2" color="textSecondary">
          Part yang dijual tanpa garansi tidak ada di sini. Garansinya diatur di Jasa & harga → Garansi part.
        </Typography>
      )}
      <TextField
        label="Keluhan pelanggan"
        placeholder="mis. rem bunyi lagi"
        multiline
        {...form.field('problem')}
        slotProps={{ htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'claim-problem' } }}
      />
    </FormScreen>
  );
}
