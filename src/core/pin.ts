import { compare, compareSync, genSaltSync, hash, hashSync, truncates } from 'bcryptjs';

const cost = 10;

/** The stored form of a PIN, "$2b$10$…". Takes a moment: make it before the transaction that stores it. */
export const hashPin = (pin: string): string => hashSync(pin, genSaltSync(cost));

/** The same in slices, so that the worker keeps answering meanwhile. */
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
