import { compare, compareSync, hash, truncates } from 'bcryptjs';

const cost = 10;

/**
 * The stored form of a PIN, "$2b$10$…". It takes a moment, in slices between which the worker keeps answering, and so
 * belongs before the transaction that stores it.
 */
export const hashPinInBackground = (pin: string): Promise<string> => hash(pin, cost);

/** For the checks that stand inside a transaction. A damaged hash or an overlong PIN is simply a wrong PIN. */
export function verifyPin(pin: string, storedHash: string): boolean {
  try {
    return !truncates(pin) && compareSync(pin, storedHash);
  } catch {
    return false;
  }
}

export async function verifyPinInBackground(pin: string, storedHash: string): Promise<boolean> {
  try {
    return !truncates(pin) && (await compare(pin, storedHash));
  } catch {
    return false;
  }
}
