/*
 * Asks which vehicle is coming in, starting from its plate. The lookup result is passed in and
 * only read here, while what the user enters goes into the shared intake form. Typing a plate and
 * tapping a suggestion take the same path, which also clears the choices made for the previous
 * vehicle. A recognised plate brings up cards from which its details can be edited, a warranty
 * claim started or a free service switched on; an unrecognised one brings up the fields that
 * describe a new vehicle.
 */
import ExpandMore from '@mui/icons-material/ExpandMore';
import Accordion from '@mui/material/Accordion';
import AccordionDetails from '@mui/material/AccordionDetails';
import AccordionSummary from '@mui/material/AccordionSummary';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { washCardProgressText } from '../../core/stamp-progress.ts';
import { PlateField, SwitchRow } from '../../screen_pieces/fields.tsx';
import { RowList } from '../../screen_pieces/list-row.tsx';
import type { Form } from '../../screen_pieces/use-form.ts';
import { VehicleTypePicker } from '../../screen_pieces/vehicle-type-picker.tsx';
import { useOpenOrder } from '../../service_orders/screens/open-order.tsx';
import { VehicleRow } from '../../service_orders/screens/vehicle-row.tsx';
import { plateKey } from '../../service_orders/vehicles/plates.ts';
import { type IntakeForm, isComplaintAlone, isOwnerAsked, unchangedFields, vehicleFieldsOf } from '../intake-form.ts';
import type { KnownVehicle, PlateLookup } from '../plate-lookup.ts';
import { IntakeOwner } from './intake-owner.tsx';
import { SideBySide } from './side-by-side.tsx';
import { OpenOrderCard, VehicleSummaryCard } from './vehicle-cards.tsx';
import { WarrantyClaimScreen } from './warranty-claim-screen.tsx';

interface IntakeVehicleProps {
  form: Form<IntakeForm>;
  /**
   * Undefined means that there is no result yet, while a result whose known is null means that the
   * plate matched no vehicle. The two must stay apart, since only the second makes a vehicle new.
   */
  lookup: PlateLookup | undefined;
}

/** Which vehicle it is. A known one needs no more than its plate. */
export function IntakeVehicle({ form, lookup }: IntakeVehicleProps) {
  const { plate, isEditing } = form.values;
  const known = lookup?.known ?? null;
  const vehicle = known?.vehicle ?? null;
  // The plateKey test keeps the new-vehicle fields away while the plate holds nothing that yields
  // a key.
  const isNew = lookup !== undefined && known === null && plateKey(plate) !== '';

  // Another plate can mean another vehicle, so editing and the free service choice start again
  // from nothing.
  const changePlate = (typed: string) => {
    // Gets the values and the vehicle of this render, so it compares with the vehicle of the plate
    // before the change.
    form.forget(unchangedFields(form.values, vehicle));
    // The id goes along, so that a form that comes back makes no second order.
    form.change({ id: form.current().id, plate: typed, editedVehicleId: null, isEditing: false, freeService: null });
  };
  return (
    <>
      <PlateField
        label="Plat nomor"
        autoFocus
        {...form.field('plate')}
        onChange={(event) => changePlate(event.target.value)}
      />
      {known && <KnownVehicleCards form={form} known={known} />}
      {lookup && lookup.suggestions.length > 0 && (
        <RowList>
          {lookup.suggestions.map((suggested) => (
            <VehicleRow
              key={suggested.id}
              dense
              vehicle={suggested}
              owner={suggested.ownerName}
              data-testid={`plate-suggest-${suggested.plateKey}`}
              onClick={() => changePlate(suggested.plate)}
            />
          ))}
        </RowList>
      )}
      {isNew && <Typography sx={{ fontWeight: 700 }}>Kendaraan baru</Typography>}
      {(isNew || isEditing) && <VehicleFormFields form={form} />}
      {plateKey(plate) !== '' && isOwnerAsked(form.values, vehicle) && <IntakeOwner form={form} />}
    </>
  );
}

function KnownVehicleCards({ form, known }: { form: Form<IntakeForm>; known: KnownVehicle }) {
  const { push } = useNavigator();
  const close = useClose();
  const openOrder = useOpenOrder();
  const { vehicle, history, stampCard } = known;
  // The free service choice is null until somebody touches the switch, then true or false. Both
  // the stamp text and the switch treat null as off.
  const { isEditing, editedVehicleId, freeService } = form.values;
  const toggleEditing = () => {
    // The record is copied into the form only on the first opening for this vehicle, which
    // editedVehicleId remembers. The first tap copies the fields and opens them, the second only
    // closes them, and the third opens them again with what was typed still there. Copying each
    // time would overwrite those edits.
    const start = editedVehicleId === vehicle.id ? {} : { ...vehicleFieldsOf(vehicle), editedVehicleId: vehicle.id };
    form.change({ ...start, isEditing: !isEditing });
  };
  // Starts a warranty claim with the odometer and complaint entered so far, then shows the order
  // that came out of it.
  const claim = async () => {
    // Read at the moment of the tap, and again after the wait below, because values from the
    // render could be out of date by then.
    const { odometer, complaint } = form.current();
    const orderId = await push<string>(
      <WarrantyClaimScreen vehicleId={vehicle.id} odometer={odometer} problem={complaint} />,
    );
    // Leaving the claim screen without an order keeps the intake open as it was.
    if (!orderId) return;
    // The vehicle is in with that, unless there is more to note.
    if (isComplaintAlone(form.current())) close();
    // Runs whether or not the intake was closed just before. If it was not, the remaining entries
    // stay in its form.
    openOrder(orderId);
  };
  return (
    <>
      <VehicleSummaryCard
        known={known}
        onClaim={claim}
        action={
          <Button data-testid="vehicle-edit-toggle" onClick={toggleEditing}>
            {isEditing ? 'Tutup' : 'Ubah'}
          </Button>
        }
      />
      {history.openOrders.map((order) => (
        <OpenOrderCard key={order.id} order={order} />
      ))}
      {stampCard.needed > 0 && (
        <Typography data-testid="entry-stamp" sx={{ fontWeight: 700 }}>
          {stampCard.full && !freeService
            ? 'Kartu penuh: nyalakan Servis gratis di bawah'
            : `Kartu cap: ${washCardProgressText(stampCard)}${stampCard.full ? ' — kunjungan ini gratis' : ''}`}
        </Typography>
      )}
      {stampCard.full && (
        <SwitchRow
          id="entry-free-service"
          label="Servis gratis (kartu cap penuh)"
          hint="Paket / jasa yang dihitung kartu cap tidak ditagih"
          checked={freeService === true}
          onChange={(isFree) => form.change({ freeService: isFree })}
        />
      )}
    </>
  );
}

/**
 * Makes the input settings for names such as brand and colour. The capitalisation is a hint to
 * on-screen keyboards and does not alter what is typed on a physical one.
 */
const words = (id: string) => ({ htmlInput: { autoCapitalize: 'words', 'data-testid': id } });
/**
 * Also a keyboard hint only, so small letters can still arrive in the form. The limit of 30
 * characters is enforced by the input while typing.
 */
const capitals = { htmlInput: { autoCapitalize: 'characters', maxLength: 30 } };

/**
 * Serves a new vehicle and the editing of a known one alike. It works on the form alone, so for a
 * known vehicle the fields must have been filled by toggleEditing first.
 */
function VehicleFormFields({ form }: { form: Form<IntakeForm> }) {
  return (
    <>
      <VehicleTypePicker {...form.choice('type')} />
      <SideBySide>
        <TextField label="Merek" {...form.field('brand')} slotProps={words('vehicle-brand')} />
        <TextField label="Model / tipe" {...form.field('model')} slotProps={words('vehicle-model')} />
      </SideBySide>
      <SideBySide>
        <TextField
          label="Tahun"
          {...form.field('year')}
          slotProps={{ htmlInput: { inputMode: 'numeric', maxLength: 4, 'data-testid': 'vehicle-year' } }}
        />
        <TextField label="Warna" {...form.field('color')} slotProps={words('vehicle-color')} />
      </SideBySide>
      <Accordion data-testid="vehicle-more">
        <AccordionSummary expandIcon={<ExpandMore />}>No. rangka & no. mesin (boleh kosong)</AccordionSummary>
        <AccordionDetails>
          <Stack sx={{ gap: 2 }}>
            <TextField label="No. rangka" {...form.field('vin')} slotProps={capitals} />
            <TextField label="No. mesin" {...form.field('engineNo')} slotProps={capitals} />
          </Stack>
        </AccordionDetails>
      </Accordion>
    </>
  );
}
