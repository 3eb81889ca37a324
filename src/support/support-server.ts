import { bytesToHex, randomBytes } from '@noble/hashes/utils.js';
import { askServer, type ServerRequest } from '../core/api-client.ts';
import type { AppDatabase } from '../core/database/database.ts';
import type { AppServices } from '../core/services.ts';
import { readMeta, writeMeta } from '../core/settings.ts';
import { type ServerTicket, ticketShape } from './ticket.ts';

const installKeyName = 'support_install_key';

/** The server has never heard of this installation. */
export const hasInstallKey = (database: AppDatabase): boolean => readMeta(database, installKeyName) !== null;

/** Says whose tickets these are: also a shop without a server account may need help. */
function installKey(database: AppDatabase): string {
  const known = readMeta(database, installKeyName);
  if (known !== null && /^[A-Za-z0-9_-]{32,128}$/.test(known)) return known;
  const key = bytesToHex(randomBytes(32));
  writeMeta(database, installKeyName, key);
  return key;
}

/** A request about this installation's tickets; an empty path asks for their list. */
export const supportRequest = (
  { database }: AppServices,
  { path, headers, ...request }: ServerRequest,
): ServerRequest => ({
  ...request,
  path: `/api/v1/support/tickets${path}`,
  headers: { 'x-kovani-install': installKey(database), ...headers },
});

/** Changes a ticket, and gives it as it is then. */
export const changeTicket = (services: AppServices, request: ServerRequest): Promise<ServerTicket> =>
  askServer(services.serverAccess, supportRequest(services, request), ticketShape);
