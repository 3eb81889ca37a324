import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import type { VehicleClass } from '../../core/config/vehicle-types.ts';
import { amountFromField } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { DecimalField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import type { WorkshopSettings } from '../../store/workshop-settings.ts';
import { type PairName, pairClasses, pairValue, settingPairs } from '../settings-pairs.ts';

interface PairSettingDialogProps {
  pair: PairName;
  settings: WorkshopSettings;
}

/** Asks for two numbers for motorcycles and two for cars. */
export function PairSettingDialog({ pair, settings }: PairSettingDialogProps) {
  const close = useClose();
  const { title, fields } = settingPairs[pair];
  const known = pairClasses.flatMap(({ id }) =>
    fields.map(({ name }) => [`${id}-${name}`, String(pairValue(settings, pair, id, name))]),
  );
  const form = useForm<Record<string, string>>(Object.fromEntries(known), async (values) => {
    const entered = (id: VehicleClass) =>
      Object.fromEntries(fields.map(({ name }) => [name, amountFromField(values[`${id}-${name}`] ?? '')]));
    const change = { [pair]: { MOTOR: entered('MOTOR'), CAR: entered('CAR') } };
    await call.workshop.saveWorkshopSettings(change as Partial<WorkshopSettings>);
    close();
  });
  return (
    <FormDialog form={form} title={title} submitLabel="Simpan" submitId={`opt-${pair}-save`}>
      {pairClasses.map(({ id, label }) => [
        <Typography key={id} sx={{ fontWeight: 700 }}>
          {label}
        </Typography>,
        ...fields.map((field) => (
          <DecimalField
            key={`${id}-${field.name}`}
            label={field.label}
            {...form.field(`${id}-${field.name}`)}
            data-testid={`opt-${pair}-${id}-${field.name}`}
          />
        )),
      ])}
      <Typography variant="body2" color="textSecondary">
        Isi 0 bila tidak dipakai.
      </Typography>
    </FormDialog>
  );
}
