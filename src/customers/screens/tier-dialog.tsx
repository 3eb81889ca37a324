import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { amountFromField, groupThousands, numberFromField } from '../../core/formats.ts';
import { bpsToPercentText, percentTextToBps } from '../../core/percent-text.ts';
import { DecimalField, MoneyField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import type { LoyaltyTier, VoucherTemplate } from '../loyalty/loyalty-settings.ts';
import { checkTier } from '../loyalty/points-programme.ts';

const newVoucher: VoucherTemplate = { kind: 'AMOUNT', value: 0, minSpend: 0, validDays: 30, maxDiscount: null };

/** What a tier takes and gives; closes with the changed tier, which is saved with the whole programme. */
export function TierDialog({ tier, isFirst }: { tier: LoyaltyTier; isFirst: boolean }) {
  const close = useClose<LoyaltyTier>();
  const voucher = tier.birthdayVoucher ?? newVoucher;
  const known = {
    minSpendYear: groupThousands(tier.minSpendYear),
    multiplier: bpsToPercentText(tier.multiplierBps / 100),
    discount: bpsToPercentText(tier.discountBps),
    birthdayPoints: groupThousands(tier.birthdayPoints),
    voucher: groupThousands(voucher.value),
  };
  const form = useForm(known, (values) => {
    const value = amountFromField(values.voucher);
    const changed = {
      ...tier,
      minSpendYear: amountFromField(values.minSpendYear),
      // Hundredths are enough, as for a percentage.
      multiplierBps: (percentTextToBps(values.multiplier) ?? 0) * 100,
      discountBps: percentTextToBps(values.discount) ?? -1,
      birthdayPoints: numberFromField(values.birthdayPoints) ?? 0,
      birthdayVoucher: value > 0 ? { ...voucher, value } : null,
    };
    checkTier(changed, isFirst);
    close(changed);
  });
  return (
    <FormDialog form={form} title={`Tingkat ${tier.name}`} submitLabel="Pakai" submitId="tier-ok">
      <MoneyField label="Belanja setahun mulai" {...form.field('minSpendYear')} data-testid="tier-spend" />
      <DecimalField label="Poin dikali" {...form.field('multiplier')} data-testid="tier-multiplier" />
      <Typography variant="body2" color="textSecondary">
        Diskon & hadiah: isi 0 bila tidak ada.
      </Typography>
      <DecimalField label="Diskon jasa & part" unit="%" {...form.field('discount')} data-testid="tier-discount" />
      <DecimalField
        label="Hadiah ulang tahun"
        unit="poin"
        {...form.field('birthdayPoints')}
        data-testid="tier-birthday-points"
      />
      {voucher.kind === 'AMOUNT' && (
        <MoneyField
          label="Voucher ulang tahun"
          {...form.field('voucher', `Untuk Jual sparepart, berlaku ${voucher.validDays} hari`)}
          data-testid="tier-voucher"
        />
      )}
    </FormDialog>
  );
}
