import Warranty from '@mui/icons-material/VerifiedUserOutlined';
import Button from '@mui/material/Button';
import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { pricedVehicleTypes, type VehicleType, vehicleTypeLabels } from '../../core/config/vehicle-types.ts';
import { amountFieldText, amountFromField } from '../../core/formats.ts';
import type { WorkshopMode } from '../../core/identity.ts';
import { call } from '../../screen_pieces/call.ts';
import { MoneyField, SwitchRow } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import type { PricedService } from '../price-list.ts';
import { useWarrantyDialog } from './item-warranty-dialog.tsx';

interface ServiceForm extends Record<VehicleType, string> {
  name: string;
  isByType: boolean;
  /** For every vehicle. */
  price: string;
  isHidden: boolean;
}

interface ServiceEditorDialogProps {
  /** Null for a new one. */
  service: PricedService | null;
  mode: WorkshopMode;
}

/** Names a service and its prices. */
export function ServiceEditorDialog({ service, mode }: ServiceEditorDialogProps) {
  const close = useClose();
  const types = pricedVehicleTypes(mode);
  const form = useForm(formOf(service), async (values) => {
    await call.priceList.saveServicePackage({
      itemId: service?.itemId ?? null,
      name: values.name,
      prices: values.isByType
        ? Object.fromEntries(types.map((type) => [type, amountFromField(values[type])]))
        : amountFromField(values.price),
      isHidden: values.isHidden,
    });
    close();
  });
  return (
    <FormDialog form={form} title={service ? 'Ubah jasa' : 'Jasa baru'} submitLabel="Simpan" submitId="service-save">
      <TextField
        label="Nama jasa"
        autoFocus={!service}
        {...form.field('name')}
        slotProps={{ htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'service-name' } }}
      />
      <SwitchRow label="Harga beda per jenis kendaraan" {...form.toggle('isByType')} />
      {form.values.isByType ? (
        types.map((type) => (
          <MoneyField
            key={type}
            label={`Harga ${vehicleTypeLabels[type].toLowerCase()}`}
            {...form.field(type)}
            data-testid={`service-price-${type}`}
          />
        ))
      ) : (
        <MoneyField label="Harga" {...form.field('price')} data-testid="service-price" />
      )}
      {service && (
        <SwitchRow label="Sembunyikan (tidak dijual lagi)" id="service-hidden" {...form.toggle('isHidden')} />
      )}
      {service && <OwnWarranty itemId={service.itemId} />}
    </FormDialog>
  );
}

function formOf(service: PricedService | null): ServiceForm {
  const prices = service?.prices ?? [];
  const priceOf = (type: VehicleType) =>
    amountFieldText(prices.find(({ vehicleType }) => vehicleType === type)?.amount);
  return {
    name: service?.name ?? '',
    isByType: !service || prices.length > 1 || prices[0]?.vehicleType !== null,
    price: amountFieldText(prices[0]?.amount),
    isHidden: service?.isHidden ?? false,
    MOTOR: priceOf('MOTOR'),
    CAR_SMALL: priceOf('CAR_SMALL'),
    CAR_BIG: priceOf('CAR_BIG'),
    OTHER: priceOf('OTHER'),
  };
}

function OwnWarranty({ itemId }: { itemId: string }) {
  const mayManage = useMay('services.manage');
  const openWarranty = useWarrantyDialog();
  return (
    mayManage && (
      <Button startIcon={<Warranty />} onClick={() => openWarranty(itemId)} sx={{ alignSelf: 'flex-start' }}>
        Garansi jasa
      </Button>
    )
  );
}
