import { useClose } from 'kovani_mobile_ui';
import { isoUtc } from '../../core/time.ts';
import { DateTimeField, dateTimeFieldText } from '../../screen_pieces/date-time-field.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';

const closingHour = 17;
const daysAhead = 60;

/** Asks when a vehicle will be done; closes with that moment. */
export function PromisedTimeDialog({ promisedAt }: { promisedAt: string | null }) {
  const close = useClose<string>();
  const now = new Date();
  const [year, month, day] = [now.getFullYear(), now.getMonth(), now.getDate()];
  const isClosed = now.getHours() >= closingHour;
  const closing = new Date(year, month, day + (isClosed ? 1 : 0), closingHour);
  const last = new Date(year, month, day + daysAhead, 23, 59);
  const start = promisedAt === null ? closing : new Date(promisedAt);
  const form = useForm({ at: dateTimeFieldText(start) }, ({ at }) => close(isoUtc(new Date(at))));
  const { at } = form.values;
  return (
    <FormDialog
      form={form}
      title="Janji selesai"
      submitLabel="Pakai"
      isReady={at >= dateTimeFieldText(now) && at <= dateTimeFieldText(last)}
    >
      <DateTimeField label="Tanggal & jam" first={now} last={last} {...form.field('at')} />
    </FormDialog>
  );
}
