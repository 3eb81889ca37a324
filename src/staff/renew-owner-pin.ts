import { validatePinFormat } from '../core/account-checks.ts';
import { AppError } from '../core/errors.ts';
import { hashPinInBackground } from '../core/pin.ts';
import type { AppServices } from '../core/services.ts';
import { listOwners, type Owner, replaceOwnerPin } from './forgotten-pin.ts';

/** Whom a code from the server's operator lets in again: an owner, until somebody has signed in on this device. */
export const listOwnersForNewPin = ({ database, serverAccess }: AppServices): Owner[] =>
  serverAccess.mayRenewOwnerPin() ? listOwners(database) : [];

export async function renewOwnerPin(services: AppServices, ownerId: string, pin: string): Promise<void> {
  const pinHash = await hashPinInBackground(validatePinFormat(pin));
  if (!services.serverAccess.mayRenewOwnerPin()) {
    throw new AppError('FORBIDDEN', 'PIN pemilik hanya bisa dibuat baru di HP kosong, dengan kode dari tim Kovani');
  }
  replaceOwnerPin(services.database, ownerId, pinHash, 'PIN baru dengan kode dari tim Kovani');
}
