import Add from '@mui/icons-material/Add';
import Remove from '@mui/icons-material/Remove';
import Warranty from '@mui/icons-material/VerifiedUserOutlined';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import IconButton from '@mui/material/IconButton';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { AmountRow, MaxWidthContainer, Screen, SectionHeader, useMayLeave, useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import { type CatalogVariantRow, variantLabelOfRow } from '../../catalog/variant-rows.ts';
import { formatQtyMilliText, formatRupiah } from '../../core/formats.ts';
import { namesText } from '../../core/texts.ts';
import { PublicPriceSwitch } from '../../directory/screens/public-price-switch.tsx';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { SwitchRow } from '../../screen_pieces/fields.tsx';
import { ChipRow, ChoiceChip } from '../../screen_pieces/filters.tsx';
import { RowList, withWholeQuantities } from '../../screen_pieces/list-row.tsx';
import { SaveButton } from '../../screen_pieces/save-button.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { readAgain, useRead } from '../../screen_pieces/use-read.ts';
import { useUnsavedCheck } from '../../screen_pieces/use-unsaved-check.tsx';
import { partsTotal, partTotal } from '../package-amounts.ts';
import type { PricedService, ServicePrice } from '../price-list.ts';
import type { PackagePart, ServicePackage } from '../save-package.ts';
import { useWarrantyDialog } from './item-warranty-dialog.tsx';
import { PackagePartPicker } from './package-part-picker.tsx';

/** The parts that come with a service, for each kind of vehicle that has a price of its own. */
export function ServicePackageEditor({ service: { itemId, name, prices } }: { service: PricedService }) {
  const [chosen, setChosen] = useState(prices[0] as ServicePrice);
  const stored = useRead(call.priceList.loadServicePackage, chosen.variantId);
  const openWarranty = useWarrantyDialog();
  const mayLeave = useMayLeave();
  const choose = async (price: ServicePrice) => {
    if (price !== chosen && (await mayLeave())) setChosen(price);
  };
  return (
    <Screen
      title={`Paket · ${name}`}
      actions={
        <IconButton aria-label="Garansi jasa" data-testid="pkg-warranty" onClick={() => openWarranty(itemId)}>
          <Warranty />
        </IconButton>
      }
    >
      <MaxWidthContainer>
        {prices.length > 1 && (
          <Box sx={{ mb: 1 }}>
            <ChipRow>
              {prices.map((price) => (
                <ChoiceChip
                  key={price.variantId}
                  id={`pkg-type-${price.vehicleType}`}
                  label={price.label}
                  selected={price === chosen}
                  onClick={() => choose(price)}
                />
              ))}
            </ChipRow>
          </Box>
        )}
        {stored?.variantId === chosen.variantId && (
          <PackageForm key={chosen.variantId} name={name} price={chosen} prices={prices} stored={stored} />
        )}
        <PublicPriceSwitch itemId={itemId} />
      </MaxWidthContainer>
    </Screen>
  );
}

interface PackageFormProps {
  name: string;
  /** Of the service, for the kind of vehicle that this package is for. */
  price: ServicePrice;
  prices: readonly ServicePrice[];
  stored: ServicePackage;
}

function PackageForm({ name, price: { label, amount: price }, prices, stored }: PackageFormProps) {
  const { push } = useNavigator();
  const { showMessage } = useFeedback();
  const { variantId } = stored;
  const form = useForm(
    { changed: {} as ChangedParts, isFixedPrice: stored.isFixedPrice },
    async ({ changed, isFixedPrice }) => {
      await call.priceList.savePackageParts(variantId, {
        parts: Object.values(changed).filter((part) => part !== null),
        removed: Object.keys(changed).filter((id) => changed[id] === null),
        isFixedPrice: isFixedPrice === stored.isFixedPrice ? undefined : isFixedPrice,
      });
      // What is changed next is changed of the package as it is now.
      await readAgain();
      form.forget(['changed', 'isFixedPrice']);
      showMessage(prices.length > 1 ? await savedText() : 'Paket disimpan');
    },
  );
  /** Each kind of vehicle has parts of its own. */
  const savedText = async () => {
    const packages = await Promise.all(prices.map((one) => call.priceList.loadServicePackage(one.variantId)));
    const empty = prices.filter((_, index) => packages[index]?.parts.length === 0);
    const isSaved = `Paket ${label} disimpan.`;
    if (empty.length === 0 || empty.some((one) => one.variantId === variantId)) return isSaved;
    return `${isSaved} ${namesText(empty.map((one) => one.label))} belum ada part.`;
  };
  const { changed, isFixedPrice } = form.values;
  const parts = changedPackage(stored.parts, changed);
  const shown = { parts, isFixedPrice };
  useUnsavedCheck({ busy: form.busy, isChanged: JSON.stringify({ variantId, ...shown }) !== JSON.stringify(stored) });
  const change = (id: string, part: PackagePart | null) => form.change({ changed: { ...changed, [id]: part } });

  const add = async () => {
    const row = await push<CatalogVariantRow>(<PackagePartPicker />);
    if (!row) return;
    const { variantId: id, sellPrice } = row;
    change(id, { variantId: id, name: variantLabelOfRow(row), qtyMilli: 1000, sellPrice });
  };
  const changeQuantity = (part: PackagePart, byMilli: number) => {
    const qtyMilli = part.qtyMilli + byMilli;
    change(part.variantId, qtyMilli > 0 ? { ...part, qtyMilli } : null);
  };
  return (
    <>
      <Card sx={{ px: 2, py: 1 }}>
        <AmountRow label="Harga jasa paket" value={formatRupiah(price)} />
      </Card>
      <SectionHeader title="Part dalam paket" />
      {parts.length === 0 && (
        <Typography color="textSecondary">Belum ada part. Paket tanpa part = jasa biasa.</Typography>
      )}
      <RowList>
        {parts.map((part) => (
          <Stack
            key={part.variantId}
            direction="row"
            data-testid={`pkg-part-${part.name}`}
            sx={{ alignItems: 'center', pl: 2, pr: 0.5 }}
          >
            <ListItemText
              primary={withWholeQuantities(part.name)}
              secondary={`${formatQtyMilliText(part.qtyMilli)} × ${formatRupiah(part.sellPrice)}`}
            />
            <IconButton aria-label="Kurangi" onClick={() => changeQuantity(part, -1000)}>
              <Remove />
            </IconButton>
            <IconButton aria-label="Tambah" onClick={() => changeQuantity(part, 1000)}>
              <Add />
            </IconButton>
          </Stack>
        ))}
      </RowList>
      <Button startIcon={<Add />} data-testid="pkg-add" onClick={add}>
        Tambah part
      </Button>
      <SwitchRow
        id="pkg-fixed"
        label="Harga paket tetap"
        hint="Pelanggan membayar harga paket saja. Harga jasa menyesuaikan setelah dikurangi harga part."
        {...form.toggle('isFixedPrice')}
      />
      <EstimatePreview name={name} price={price} {...shown} />
      <SaveButton fullWidth busy={form.busy} data-testid="pkg-save" onClick={() => form.submit()}>
        Simpan paket
      </SaveButton>
    </>
  );
}

/** Parts that were added here or given another quantity, and null for those that were taken out. */
type ChangedParts = Readonly<Record<string, PackagePart | null>>;

function changedPackage(stored: readonly PackagePart[], changed: ChangedParts): PackagePart[] {
  const added = Object.values(changed).filter((part) => !stored.some(({ variantId }) => variantId === part?.variantId));
  const kept = stored.map((part) => (part.variantId in changed ? (changed[part.variantId] ?? null) : part));
  return [...kept, ...added].filter((part) => part !== null);
}

interface EstimatePreviewProps {
  name: string;
  price: number;
  parts: readonly PackagePart[];
  isFixedPrice: boolean;
}

/** What the customer will read. */
function EstimatePreview({ name, price, parts, isFixedPrice }: EstimatePreviewProps) {
  const labour = isFixedPrice ? Math.max(0, price - partsTotal(parts)) : price;
  return (
    <>
      <SectionHeader title="Di estimasi menjadi" />
      <Card sx={{ px: 2, py: 1, mb: 2 }}>
        <div data-testid="pkg-preview-labour">
          <AmountRow label={`${name} (jasa)`} value={formatRupiah(labour)} />
        </div>
        {parts.map((part) => (
          <AmountRow
            key={part.variantId}
            label={`${part.name} × ${formatQtyMilliText(part.qtyMilli)}`}
            value={formatRupiah(partTotal(part))}
          />
        ))}
        <AmountRow label="Total" value={formatRupiah(labour + partsTotal(parts))} strong />
        {isFixedPrice && price < partsTotal(parts) && (
          <Typography color="error">
            Harga part lebih mahal dari harga paket — jasa jadi Rp0 dan total lebih dari harga paket.
          </Typography>
        )}
      </Card>
    </>
  );
}
