import { isVehicleType } from '../core/config/vehicle-types.ts';
import { invalidError } from '../core/errors.ts';
import { trimOrNull } from '../core/texts.ts';
import type { NextService, WorkshopOrderDetails } from '../service_orders/workshop-details.ts';
import { highestKm } from './odometer.ts';

type Check<Value> = (value: Value, field: string) => Value;

export const optionalText =
  (most: number, label: string): Check<string | null> =>
  (value, field) => {
    const text = trimOrNull(value);
    if (text !== null && text.length > most) throw invalidError(`${label} maksimal ${most} karakter`, field);
    return text;
  };

export const optionalWhole =
  (least: number, most: number, label: string): Check<number | null> =>
  (value, field) => {
    if (value !== null && (value < least || value > most)) throw invalidError(`${label} tidak valid`, field);
    return value;
  };

const unchecked = <Value>(value: Value): Value => value;

function checkPlate(typed: string, field: string): string {
  const plate = typed.trim().toUpperCase().replace(/\s+/g, ' ');
  if (plate === '') throw invalidError('Nomor polisi / ID unit wajib diisi', field);
  if (plate.length > 20) throw invalidError('Nomor polisi / ID unit maksimal 20 karakter', field);
  return plate;
}

/** What the check-in offers with a tap. */
export const usualComplaints = ['Servis rutin', 'Ganti oli', 'Rem', 'Mesin', 'Kelistrikan', 'AC'];

/** Of shorter texts only what is offered says what is wrong. */
export function isComplaint(typed: string): boolean {
  const complaint = typed.trim();
  return complaint.length >= 3 || usualComplaints.includes(complaint.toUpperCase());
}

function checkComplaint(typed: string, field: string): string {
  const complaint = typed.trim();
  if (!isComplaint(complaint)) throw invalidError('Keluhan wajib diisi', field);
  if (complaint.length > 1000) throw invalidError('Keluhan maksimal 1000 karakter', field);
  return complaint;
}

function checkVehicleType(type: string | null, field: string): string | null {
  if (type !== null && !isVehicleType(type)) throw invalidError('Jenis kendaraan tidak valid', field);
  return type;
}

function checkRevision(revision: number, field: string): number {
  if (revision < 0) throw invalidError('Revisi estimasi tidak valid', field);
  return revision;
}

const checkDate = optionalText(10, 'Tanggal servis');
const checkKm = optionalWhole(0, highestKm, 'KM servis');
const checkAdvice = optionalText(500, 'Saran servis');

const checkNextService = (next: NextService | null, field: string): NextService | null =>
  next && {
    date: checkDate(next.date, field),
    km: checkKm(next.km, field),
    advice: checkAdvice(next.advice, field),
  };

/** The first that fails is the one that the cashier reads. */
const checks: { [Key in keyof WorkshopOrderDetails]: Check<WorkshopOrderDetails[Key]> } = {
  plate: checkPlate,
  vehicleType: checkVehicleType,
  complaint: checkComplaint,
  estimateRev: checkRevision,
  vehicleId: optionalText(60, 'Id kendaraan'),
  brand: optionalText(60, 'Merek'),
  model: optionalText(60, 'Model'),
  year: optionalWhole(1900, 2100, 'Tahun'),
  color: optionalText(40, 'Warna'),
  vin: optionalText(30, 'No. rangka'),
  engineNo: optionalText(30, 'No. mesin'),
  odometer: optionalWhole(0, highestKm, 'KM'),
  odometerReset: optionalText(200, 'Alasan odometer'),
  diagnosis: optionalText(1000, 'Diagnosa'),
  queueNo: optionalText(20, 'Nomor antrean'),
  bay: optionalText(30, 'Lift'),
  fuel: optionalText(10, 'BBM'),
  belongings: optionalText(300, 'Barang di kendaraan'),
  estimateSentAt: optionalText(40, 'Waktu kirim estimasi'),
  approvedVia: optionalText(20, 'Cara persetujuan'),
  nextService: checkNextService,
  nextServiceBefore: unchecked,
  freeService: unchecked,
  untold: unchecked,
  keepPhotos: unchecked,
};

export function checkPromise(promisedAt: string | null, receivedAt: string): void {
  if (promisedAt !== null && promisedAt < receivedAt) {
    throw invalidError('Tanggal janji selesai tidak boleh sebelum tanggal terima', 'promisedAt');
  }
}

/** Judges what is given, and gives it as it is stored. A new order gives all of it. */
export function checkWorkshopDetails<Given extends Partial<WorkshopOrderDetails>>(given: Given): Given {
  const fields = (Object.keys(checks) as (keyof WorkshopOrderDetails)[]).filter((field) => field in given);
  const entries = fields.map((field) => [field, (checks[field] as Check<unknown>)(given[field], field)]);
  return Object.fromEntries(entries) as Given;
}
