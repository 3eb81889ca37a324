import Card from '@mui/material/Card';
import Typography from '@mui/material/Typography';
import { Screen, SectionHeader, useClose, useNavigator } from 'kovani_mobile_ui';
import { amountFromField, formatRupiah, groupThousands, numberFromField } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { DecimalField, MoneyField, SwitchRow } from '../../screen_pieces/fields.tsx';
import { FormScreen } from '../../screen_pieces/form-screen.tsx';
import { SettingRow } from '../../screen_pieces/setting-row.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { LoyaltySettings, LoyaltyTier } from '../loyalty/loyalty-settings.ts';
import { pointsEarned } from '../loyalty/loyalty-snapshot.ts';
import { tierText } from '../loyalty/points-texts.ts';
import { TierDialog } from './tier-dialog.tsx';

const title = 'Program poin';

/** By which rules customers get points, and what those are worth. */
export function PointsProgrammeScreen() {
  const programme = useRead(call.customers.loadPointsProgramme);
  return programme ? <ProgrammeForm programme={programme} /> : <Screen title={title} />;
}

/** NaN where it is no whole number: an empty field doesn't mean 0 here, which keeps points for ever. */
const countFromField = (text: string): number => numberFromField(text) ?? Number.NaN;

function ProgrammeForm({ programme }: { programme: LoyaltySettings }) {
  const close = useClose();
  const { showDialog } = useNavigator();
  const known = {
    enabled: programme.enabled,
    earnPerRupiah: groupThousands(programme.earnPerRupiah),
    redeemValue: groupThousands(programme.redeemValue),
    minSpend: groupThousands(programme.minSpend),
    minRedeem: groupThousands(programme.minRedeem),
    expiryMonths: String(programme.expiryMonths),
    tiers: programme.tiers,
  };
  const rulesOf = (values: typeof known): LoyaltySettings => ({
    enabled: values.enabled,
    earnPerRupiah: amountFromField(values.earnPerRupiah),
    redeemValue: amountFromField(values.redeemValue),
    minSpend: amountFromField(values.minSpend),
    minRedeem: countFromField(values.minRedeem),
    expiryMonths: countFromField(values.expiryMonths),
    tiers: values.tiers,
  });
  const form = useForm(
    known,
    async (values) => {
      // Nobody can put right what isn't shown.
      await call.customers.savePointsProgramme(values.enabled ? rulesOf(values) : { enabled: false });
      close();
    },
    { savedText: 'Program poin disimpan' },
  );
  const { enabled, tiers } = form.values;
  const changeTier = async (tier: LoyaltyTier) => {
    const changed = await showDialog<LoyaltyTier>(<TierDialog tier={tier} isFirst={tier === tiers[0]} />);
    if (changed) form.change({ tiers: tiers.map((other) => (other === tier ? changed : other)) });
  };
  return (
    <FormScreen
      title={title}
      form={form}
      submitLabel="Simpan program poin"
      submitId="points-save"
      isReady={enabled || known.enabled}
    >
      <SwitchRow
        id="points-enabled"
        label="Pelanggan dapat poin"
        hint="Dari setiap penjualan dan servis atas nama pelanggan. Poinnya bisa ditukar jadi saldo belanja."
        {...form.toggle('enabled')}
      />
      {known.enabled && !enabled && (
        <Typography>
          Selama mati, tidak ada poin baru, penukaran, atau diskon member. Poin yang sudah ada tetap tersimpan.
        </Typography>
      )}
      {enabled && (
        <>
          <MoneyField label="Belanja untuk 1 poin" {...form.field('earnPerRupiah')} data-testid="points-earn" />
          <MoneyField label="Nilai 1 poin" {...form.field('redeemValue')} data-testid="points-value" />
          <Meaning rules={rulesOf(form.values)} isNewValue={form.values.redeemValue !== known.redeemValue} />
          <MoneyField
            label="Belanja paling sedikit yang dapat poin"
            {...form.field('minSpend', '0 = semua')}
            data-testid="points-min-spend"
          />
          <DecimalField
            label="Penukaran paling sedikit"
            unit="poin"
            {...form.field('minRedeem')}
            data-testid="points-min-redeem"
          />
          <DecimalField
            label="Poin hangus setelah"
            unit="bulan"
            {...form.field('expiryMonths', '0 = tidak pernah. Poin yang sudah lebih lama hangus besok.')}
            data-testid="points-expiry"
          />
          <div>
            <SectionHeader title="Tingkat member" />
            <Card sx={{ display: 'grid', gap: 1.5, px: 2, py: 1.5 }}>
              {tiers.map((tier) => (
                <SettingRow
                  key={tier.code}
                  id={`tier-${tier.code}`}
                  title={tier.name}
                  details={tierText(tier)}
                  onClick={() => changeTier(tier)}
                />
              ))}
            </Card>
          </div>
        </>
      )}
    </FormScreen>
  );
}

const usualService = 500_000;

/** Few people can tell from two numbers how much they give away. */
function Meaning({ rules, isNewValue }: { rules: LoyaltySettings; isNewValue: boolean }) {
  const { earnPerRupiah, redeemValue, tiers } = rules;
  const everybody = tiers.find(({ minSpendYear }) => minSpendYear === 0)?.code ?? null;
  const points = earnPerRupiah > 0 ? pointsEarned(rules, everybody, usualService) : 0;
  return (
    <Typography>
      {`Servis ${formatRupiah(usualService)} dapat ${groupThousands(points)} poin = ${formatRupiah(points * redeemValue)}`}
      {isNewValue && '. Poin yang sudah ada ikut berubah nilainya.'}
    </Typography>
  );
}
