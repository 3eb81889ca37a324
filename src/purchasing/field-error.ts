import { type AppError, validationError } from '../core/errors.ts';

/** Names the field in the text too, as the other apps of the family do. */
export const fieldError = (field: string, problem: string): AppError => validationError(`${field}: ${problem}`, field);

export function requireWithin(field: string, value: number, most = Number.POSITIVE_INFINITY): void {
  if (value < 0) throw fieldError(field, 'Too small: expected number to be >=0');
  if (value > most) throw fieldError(field, `Too big: expected number to be <=${most}`);
}
