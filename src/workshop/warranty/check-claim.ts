import { invalidError } from '../../core/errors.ts';
import { optionalText, optionalWhole } from '../check-details.ts';
import { highestKm } from '../odometer.ts';

/** What somebody claims: work on a vehicle, by its lines, or a product that was bought. */
export interface ClaimDetails {
  serial: string | null;
  productName: string | null;
  variantId: string | null;
  purchaseDate: string | null;
  saleNumber: string | null;
  saleId: string | null;
  /** What the customer complains about. */
  problem: string;
  vehicleId: string | null;
  plate: string | null;
  claimLineIds: readonly string[];
  odometer: number | null;
}

const checks = {
  serial: optionalText(80, 'Nomor seri'),
  productName: optionalText(120, 'Nama produk'),
  variantId: optionalText(60, 'Id produk'),
  purchaseDate: optionalText(30, 'Tanggal beli'),
  saleNumber: optionalText(40, 'Nomor nota'),
  saleId: optionalText(60, 'Id nota'),
  vehicleId: optionalText(60, 'Id kendaraan'),
  plate: optionalText(20, 'Plat'),
};

export function checkProblem(typed: string): string {
  const problem = typed.trim();
  if (problem.length < 3) throw invalidError('Keluhan / kerusakan wajib diisi', 'problem');
  if (problem.length > 1000) throw invalidError('Keluhan / kerusakan maksimal 1000 karakter', 'problem');
  return problem;
}

/** Judges a claim, and gives it as it is stored. */
export function checkClaim(claim: ClaimDetails): ClaimDetails {
  const problem = checkProblem(claim.problem);
  const { claimLineIds } = claim;
  if (claimLineIds.length > 100 || claimLineIds.some((id) => id === '' || id.length > 60)) {
    throw invalidError('Item klaim tidak valid');
  }
  const texts = Object.fromEntries(
    Object.entries(checks).map(([field, check]) => [field, check(claim[field as keyof typeof checks], field)]),
  ) as Pick<ClaimDetails, keyof typeof checks>;
  const odometer = optionalWhole(0, highestKm, 'KM')(claim.odometer, 'odometer');
  const isOfVehicle = texts.vehicleId !== null && claimLineIds.length > 0;
  if (texts.serial === null && texts.productName === null && !isOfVehicle) {
    throw invalidError('Isi nomor seri atau nama produk yang diklaim');
  }
  return { ...texts, problem, claimLineIds, odometer };
}
