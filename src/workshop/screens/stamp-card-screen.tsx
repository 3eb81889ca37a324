import Card from '@mui/material/Card';
import Typography from '@mui/material/Typography';
import { Screen, SectionHeader, useClose } from 'kovani_mobile_ui';
import { amountFieldText, amountFromField } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { CheckRow, DecimalField, MoneyField } from '../../screen_pieces/fields.tsx';
import { FormScreen } from '../../screen_pieces/form-screen.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { StampCardPage } from '../stamp-card-settings.ts';

const title = 'Kartu cap servis';

/** After how many visits one is free. */
export function StampCardScreen() {
  const page = useRead(call.workshop.loadStampCard);
  return page ? <StampCardForm {...page} /> : <Screen title={title} />;
}

/** -1 where it is no number. */
const visitsFromField = (text: string): number => (/^\d+$/.test(text.trim()) ? Number(text) : -1);

function StampCardForm({ stampCard, services }: StampCardPage) {
  const close = useClose();
  const known = {
    every: String(stampCard.every),
    freeMaxValue: amountFieldText(stampCard.freeMaxValue),
    itemIds: stampCard.itemIds,
  };
  const form = useForm(known, async ({ every, freeMaxValue, itemIds }) => {
    await call.workshop.saveStampCard({
      every: visitsFromField(every),
      freeMaxValue: amountFromField(freeMaxValue),
      itemIds,
    });
    close();
  });
  const { itemIds } = form.values;
  const every = visitsFromField(form.values.every);
  return (
    <FormScreen title={title} form={form} submitLabel="Simpan kartu cap" submitId="stamp-save">
      <Typography>
        Contoh: "Ganti oli ke-5 gratis". Setiap servis yang dihitung mendapat satu cap per plat nomor. Setelah capnya
        penuh, servis berikutnya gratis.
      </Typography>
      <DecimalField
        label="Jumlah cap untuk 1 servis gratis"
        {...form.field(
          'every',
          every > 0 && every <= 100
            ? `Servis ke-${every + 1} gratis, dengan part paketnya`
            : '0 = kartu cap tidak dipakai (maks. 100)',
        )}
        data-testid="stamp-every"
      />
      <MoneyField
        label="Nilai servis gratis paling banyak (0 = penuh)"
        {...form.field('freeMaxValue')}
        data-testid="stamp-max"
      />
      <div>
        <SectionHeader title="Jasa yang dapat cap" />
        <Typography variant="body2" color="textSecondary" sx={{ mb: 1 }}>
          Tidak memilih apa pun = semua jasa dapat cap, dan yang gratis adalah jasa atau paket termahal.
        </Typography>
        {services.length > 0 && (
          <Card sx={{ px: 2, py: 1 }}>
            {services.map(({ itemId, name }) => (
              <CheckRow
                key={itemId}
                id={`stamp-item-${name}`}
                label={name}
                checked={itemIds.includes(itemId)}
                onChange={(isTicked) =>
                  form.change({ itemIds: isTicked ? [...itemIds, itemId] : itemIds.filter((id) => id !== itemId) })
                }
              />
            ))}
          </Card>
        )}
      </div>
    </FormScreen>
  );
}
