import Typography from '@mui/material/Typography';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { groupThousands, numberFromField } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { DecimalField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useForm } from '../../screen_pieces/use-form.ts';
import type { ItemWarranty } from '../item-warranty.ts';

/** Opens the warranty of a part or a service, by its item. */
export function useWarrantyDialog(): (itemId: string) => void {
  const { showDialog } = useNavigator();
  const open = useAction(async (itemId: string) =>
    showDialog(<ItemWarrantyDialog item={await call.priceList.loadItemWarranty(itemId)} />),
  );
  return (itemId) => void open.run(itemId);
}

/** How long something is good for, apart from the workshop's usual terms. */
function ItemWarrantyDialog({ item }: { item: ItemWarranty }) {
  const close = useClose();
  const form = useForm({ days: fieldText(item.days), km: fieldText(item.km) }, async ({ days, km }) => {
    await call.priceList.setItemWarranty(item.id, { days: numberFromField(days), km: numberFromField(km) });
    close();
  });
  return (
    <FormDialog form={form} title={`Garansi · ${item.name}`} submitLabel="Simpan" submitId="warranty-save">
      <Typography color="textSecondary">
        {item.isService
          ? 'Kosongkan untuk ikut garansi bawaan bengkel. Isi 0 bila jasa ini tanpa garansi.'
          : 'Kosongkan atau isi 0 bila part ini tanpa garansi.'}
      </Typography>
      <DecimalField label="Garansi (hari)" {...form.field('days')} data-testid="warranty-days" />
      <DecimalField label="Garansi (KM)" {...form.field('km')} data-testid="warranty-km" />
      <Typography variant="body2" color="textSecondary">
        Garansi berlaku sampai salah satu batas lewat (hari atau KM).
      </Typography>
    </FormDialog>
  );
}

const fieldText = (value: number | null): string => (value === null ? '' : groupThousands(value));
