import { vehicleModeOfType } from '../core/config/vehicle-types.ts';
import { validationError } from '../core/errors.ts';
import { amountFromField } from '../core/formats.ts';
import type { WorkshopMode } from '../core/identity.ts';
import { plainName, trimOrNull } from '../core/texts.ts';
import type { CustomerView } from '../customers/customer-view.ts';
import { validatePlate } from '../service_orders/vehicles/plates.ts';
import type { Vehicle } from '../service_orders/vehicles/vehicle-records.ts';
import { isComplaint } from './check-details.ts';
import { type OdometerForm, odometerFromForm, wholeNumberFromField } from './odometer.ts';
import type { PickedLine } from './picked-line.ts';
import type { VehicleIntakeRequest } from './vehicle-intake.ts';

/** What can be seen of a vehicle, as its fields hold it. */
export interface VehicleFields {
  type: string | null;
  brand: string;
  model: string;
  year: string;
  color: string;
  vin: string;
  engineNo: string;
}

/** Everything that the front desk fills in when a vehicle comes in. */
export interface IntakeForm extends VehicleFields, OdometerForm {
  /** Becomes that of the order. */
  id: string;
  plate: string;
  /** The known vehicle whose fields were opened: only then what stands there is about it. */
  editedVehicleId: string | null;
  isEditing: boolean;
  customer: Pick<CustomerView, 'id' | 'name' | 'phone'> | null;
  ownerName: string;
  ownerPhone: string;
  /** The typed name of which somebody has looked, or said, whether it is a known customer's. */
  checkedName: string;
  complaint: string;
  fuel: string | null;
  belongings: string;
  bay: string | null;
  promisedAt: string | null;
  lines: readonly PickedLine[];
  approveInStore: boolean;
  deposit: string;
  depositMethod: DepositMethod;
  note: string;
  /** Null until somebody has said whether the full stamp card is used. */
  freeService: boolean | null;
}

export const depositMethods = { CASH: 'Tunai', TRANSFER: 'Transfer', QRIS_STATIC: 'QRIS' } as const;
export type DepositMethod = keyof typeof depositMethods;

/** The form before anybody has touched it. */
export const emptyIntake = (id: string, mode: WorkshopMode, approveInStore: boolean): IntakeForm => ({
  id,
  plate: '',
  type: mode === 'MOTOR' ? 'MOTOR' : null,
  brand: '',
  model: '',
  year: '',
  color: '',
  vin: '',
  engineNo: '',
  editedVehicleId: null,
  isEditing: false,
  customer: null,
  ownerName: '',
  ownerPhone: '',
  checkedName: '',
  odometer: '',
  odometerIsReset: false,
  odometerReason: '',
  complaint: '',
  fuel: null,
  belongings: '',
  bay: null,
  promisedAt: null,
  lines: [],
  approveInStore,
  deposit: '',
  depositMethod: 'CASH',
  note: '',
  freeService: null,
});

/** Says nothing but which vehicle has come, its reading and what is wrong with it. */
export function isComplaintAlone(form: IntakeForm): boolean {
  const { id, approveInStore, type, plate, odometer, complaint } = form;
  const complained = { ...emptyIntake(id, 'MOTOR', approveInStore), type, plate, odometer, complaint };
  return JSON.stringify(form) === JSON.stringify(complained);
}

export const vehicleFieldsOf = ({ type, brand, model, year, color, vin, engine_no }: Vehicle): VehicleFields => ({
  type,
  brand: brand ?? '',
  model: model ?? '',
  year: String(year ?? ''),
  color: color ?? '',
  vin: vin ?? '',
  engineNo: engine_no ?? '',
});

/** The vehicle as it will be saved. What was typed for a new plate isn't about a known vehicle. */
export function vehicleOnForm(form: IntakeForm, known: Vehicle | null): VehicleFields {
  if (known && form.editedVehicleId !== known.id) return vehicleFieldsOf(known);
  const { type, brand, model, year, color, vin, engineNo } = form;
  return { type, brand, model, year, color, vin, engineNo };
}

/** What an opened vehicle has filled in and nobody changed: none of it is about the next plate. */
export function unchangedFields(form: IntakeForm, known: Vehicle | null): (keyof VehicleFields)[] {
  if (!known || form.editedVehicleId !== known.id) return [];
  const stored = vehicleFieldsOf(known);
  return (Object.keys(stored) as (keyof VehicleFields)[]).filter((field) => form[field] === stored[field]);
}

/** Whose vehicle it is, is asked for a new one, and where somebody wants to change it. */
export const isOwnerAsked = ({ isEditing, customer }: IntakeForm, known: Vehicle | null): boolean =>
  known === null || isEditing || customer !== null;

/** Fuel and belongings are noted of cars. */
export const isCarIntake = (form: IntakeForm, known: Vehicle | null, mode: WorkshopMode): boolean =>
  vehicleModeOfType(vehicleOnForm(form, known).type, mode) === 'CAR';

interface IntakeFacts {
  known: Vehicle | null;
  mode: WorkshopMode;
  /** Mechanics take no money, and nobody agrees to them. */
  mayTakeMoney: boolean;
}

/** What the form comes to; what isn't shown isn't sent. Or the first thing that is wrong with it. */
export function intakeFromForm(form: IntakeForm, { known, mode, mayTakeMoney }: IntakeFacts): VehicleIntakeRequest {
  const { plate, complaint, customer, lines } = form;
  const vehicle = vehicleOnForm(form, known);
  const plateProblem = validatePlate(plate);
  if (plateProblem) throw validationError(plateProblem, 'plate');
  const { type } = vehicle;
  if (type === null) throw validationError('Pilih jenis kendaraan', 'type');
  const reading = odometerFromForm(form, known?.odometer ?? null, type !== 'OTHER');
  if (!isComplaint(complaint)) throw validationError('Isi keluhan pelanggan', 'complaint');

  const asksOwner = isOwnerAsked(form, known) && customer === null;
  const isCar = isCarIntake(form, known, mode);
  const deposit = amountFromField(form.deposit);
  return {
    ...{ id: form.id, plate, ...vehicle, type, year: wholeNumberFromField(vehicle.year) },
    customerId: customer?.id ?? null,
    ownerName: asksOwner ? form.ownerName : null,
    ownerPhone: asksOwner ? form.ownerPhone : null,
    ...reading,
    complaint,
    fuel: isCar ? form.fuel : null,
    belongings: isCar ? form.belongings : null,
    bay: form.bay,
    promisedAt: form.promisedAt,
    lines: lines.map(({ line }) => line),
    note: form.note,
    deposit: mayTakeMoney && deposit > 0 ? { amount: deposit, method: form.depositMethod } : null,
    approveNow: mayTakeMoney && form.approveInStore && lines.length > 0,
    freeService: form.freeService === true,
  };
}

/** The owner's name that will be a new customer's, as no number tells whose it is; empty once somebody has checked that. */
export function uncheckedName({ ownerName, ownerPhone }: VehicleIntakeRequest, { checkedName }: IntakeForm): string {
  const name = trimOrNull(ownerPhone) ? '' : (trimOrNull(ownerName) ?? '');
  return plainName(name) === plainName(checkedName) ? '' : name;
}

/** Puts a common complaint behind what has been written already. */
export function withComplaint(written: string, complaint: string): string {
  const text = written.trim();
  return text === '' ? complaint : `${text}, ${complaint.toLowerCase()}`;
}
