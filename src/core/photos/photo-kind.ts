import type { RequestContext } from '../request-context.ts';
import type { Row, TableName } from '../schema/contract.ts';

/** The columns that carry a photo through its life. */
interface PhotoColumns {
  id: string;
  sha256: string | null;
  uploaded_at: string | null;
  taken_at: string;
  updated_at: string;
  deleted_at: string | null;
  version: number;
}

export type PhotoTable = { [Name in TableName]: Row<Name> extends PhotoColumns ? Name : never }[TableName];

/**
 * One kind of photos. Each has a row that all devices share, a file on the device that took it, and a copy on the
 * server, from where other devices fetch it.
 */
export interface PhotoKind<Table extends PhotoTable = PhotoTable> {
  table: Table;
  /** SQL for where the server keeps a row's photo, under its id. */
  serverPath: string;
  /** SQL for which rows have a photo that may go to the server. */
  mayBeSent: string;
  /** SQL for the time at which a row's photo is deleted everywhere; null keeps it. */
  keptUntil: string;
  /** SQL for which rows keep their photo on this device while it is nowhere else, however old it is. */
  mustStay?: string;
  /** Where this device notes the ids that the server will never take. */
  refusedKey: string;
  /** Refuses whoever may not see the photo. */
  requireAccess(context: RequestContext, photo: Row<Table>): void;
}

export const elsewhereText = 'Foto ada di HP lain';
