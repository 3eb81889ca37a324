import type { Row } from '../core/schema/contract.ts';
import { isoUtc } from '../core/time.ts';

/**
 * The time of a change to an account that gives nobody a right. It beats every sign-in since the last change, but isn't
 * "now": on another phone somebody may have switched the account off meanwhile, and that must last.
 */
export const quietChangeAt = ({ updated_at }: Pick<Row<'users'>, 'updated_at'>): string =>
  isoUtc(new Date(Date.parse(updated_at) + 1000));
