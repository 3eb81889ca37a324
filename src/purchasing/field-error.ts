import { type AppError, validationError } from '../core/errors.ts';

/** Names the field in the text too, as the other apps of the family do. */
export const fieldError = (field: string, problem: string): AppError => validationError(`${field}: ${problem}`, field);

export function requireNotNegative(field: string, value: number): void {
  if (value < 0) throw fieldError(field, 'Too small: expected number to be >=0');
}
