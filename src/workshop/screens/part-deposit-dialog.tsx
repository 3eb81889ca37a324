import { useClose } from 'kovani_mobile_ui';
import { validationError } from '../../core/errors.ts';
import { call } from '../../screen_pieces/call.ts';
import { DecimalField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import type { WorkshopSettings } from '../../store/workshop-settings.ts';

/** How much customers pay beforehand for parts that are ordered for them. */
export function PartDepositDialog({ partDeposit }: Pick<WorkshopSettings, 'partDeposit'>) {
  const close = useClose();
  const form = useForm({ percent: String(partDeposit.percent) }, async (values) => {
    const percent = Number(values.percent.trim() || Number.NaN);
    if (!Number.isInteger(percent) || percent < 1 || percent > 100) {
      throw validationError('Isi persen 1 sampai 100', 'percent');
    }
    await call.workshop.saveWorkshopSettings({ partDeposit: { ...partDeposit, percent } });
    close();
  });
  return (
    <FormDialog form={form} title="DP part pesanan" submitLabel="Simpan" submitId="opt-part-dp-save">
      <DecimalField
        label="DP minimal (% dari harga part pesanan)"
        unit="%"
        autoFocus
        {...form.field('percent')}
        data-testid="opt-part-dp-percent"
      />
    </FormDialog>
  );
}
