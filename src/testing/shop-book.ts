import type { AppDatabase } from '../core/database/database.ts';
import { allTables, type TableName } from '../core/schema/contract.ts';
import type { TableDefinition } from '../core/schema/table.ts';
import { endingPart, hasEnded, partOf, wholeRow } from '../sync/merge-rows.ts';
import { type SyncedTable, syncedTables } from '../sync/synced-tables.ts';
import type { Device } from './synced-devices.ts';

type Row = Record<string, unknown>;
/** What is changed by itself, such as the status of an order, each with a text of what it holds. */
type Parts = ReadonlyMap<string, string>;

/** Something that was done on a phone. */
interface Deed {
  device: Device;
  /** Such as "12 H2 changeGoods", counted in the order of the true time, whatever that phone's clock said. */
  what: string;
  /** All that was done before and had come to that phone. */
  heard: ReadonlySet<Deed>;
  /** The same with what the phone could have asked the server for. */
  inReach: ReadonlySet<Deed>;
  written: readonly Written[];
  /** Its phone went back to a backup, and perhaps nobody else had heard of it. */
  mayBeLost: boolean;
  /** By its phone's clock it was at least a day before. */
  isBackdated: boolean;
}

/** A row before and after: null where there was none, or is none any more. */
interface Written {
  /** Its table and key. */
  id: string;
  table: TableName;
  before: Row | null;
  after: Row | null;
  /** What it was each time that it was written: who empties something and fills it in again has decided it anew. */
  earlier: readonly (Row | null)[];
}

/** What of a row a deed has changed. */
interface Change {
  deed: Deed;
  parts: Parts;
  isNew: boolean;
}

/** What phones work out of other rows, each by itself. */
const workedOut: { readonly [Name in TableName]?: readonly string[] } = {
  service_orders: ['estimate_total', 'deposit_amount', 'ready_at', 'picked_up_at', 'sale_id'],
  sales: ['refunded_total', 'due_amount', 'payment_status'],
  sale_items: ['refunded_qty_milli', 'cost_snapshot'],
  receivables: ['amount', 'paid_amount', 'status'],
  payables: ['paid_amount', 'status'],
  customers: ['points'],
  promotions: ['usage_count'],
  stock_transfers: ['status'],
  item_variants: ['cost_price'],
  users: ['last_login_at'],
  vehicles: ['deleted_at'],
};

/** What can be done once, unless it is undone. */
const isDone = (table: TableName, row: Row | null): boolean =>
  (table === 'service_orders' && ['PICKED_UP', 'CANCELLED'].includes(String(row?.status))) ||
  (table === 'sales' && row?.status === 'VOIDED');

/** Of two who were given the same name apart, one is "budi-x3f9a" in the end. */
const asGiven = (value: unknown) => (typeof value === 'string' ? value.replace(/(-x\w{4})+$/, '') : value);

function partsOf(table: TableName, row: Row | null): Parts {
  if (!row) return new Map();
  const definition: TableDefinition = allTables[table];
  // The first that wrote such a row has decided all of it.
  if (!('updated_at' in row) && definition.merge?.earliest) return new Map([[wholeRow, '{}']]);
  const notDecided = ['updated_at', 'version', ...(workedOut[table] ?? []), ...(definition.merge?.earliest ?? [])];
  const parts = new Map<string, Row>([[wholeRow, {}]]);
  const add = (part: string, name: string, value: unknown) =>
    parts.set(part, { ...parts.get(part), [name]: asGiven(value) });
  for (const [column, value] of Object.entries(row)) {
    if (notDecided.includes(column)) continue;
    const keys: Row | null = definition.merge?.parts?.byKey?.includes(column) ? JSON.parse(String(value)) : null;
    if (keys) for (const [key, part] of Object.entries(keys)) add(`${column}.${key}`, key, part);
    else add(partOf(definition, column), column, value);
  }
  return new Map([...parts].map(([part, values]) => [part, JSON.stringify(values)]));
}

/** Where a row counts as a whole, whoever writes it has decided all of it. */
function changedParts({ table, earlier, after }: Written): Parts {
  const old = earlier.map((row) => partsOf(table, row));
  const definition: TableDefinition = allTables[table];
  const isWhole = !definition.merge?.parts && after !== null;
  const changed = [...partsOf(table, after)].filter(
    ([part, value]) => old.some((parts) => parts.get(part) !== value) || (isWhole && part === wholeRow),
  );
  return new Map(after ? changed : [[wholeRow, 'deleted']]);
}

/**
 * What people in a shop remember of their days: who did what on which phone, and what they had heard of by then. It is
 * written beside the phones, and in the end their rows must agree with it.
 */
export class ShopBook {
  step = 0;
  private readonly deeds: Deed[] = [];
  private readonly events: string[] = [];
  /** What has certainly come to the server. */
  private onServer = new Set<Deed>();
  private readonly heardBy = new Map<Device, Set<Deed>>();
  /** How much had been done when a phone last exchanged all with the server, and each time that one went back to a backup. */
  private readonly exchangedAt = new Map<Device, number>();
  private readonly serverWentBackAt: number[] = [];

  /** Before anything is done on a phone, and again when another store is on it. */
  watch(device: Device): void {
    const { database } = device.store;
    if (!this.heardBy.has(device)) this.heardBy.set(device, new Set(this.onServer));
    database.execute('CREATE TEMP TABLE written (table_name TEXT, before TEXT, after TEXT)');
    for (const table of syncedTables(database).values()) {
      // Each phone forgets these by itself.
      if (table.name !== 'customer_chain_fixes') database.execute(watchTable(table));
    }
  }

  /** Writes down what has been done on a phone since the last time. */
  note(device: Device, what: string): void {
    const { database } = device.store;
    const written = readWritten(database);
    const heard = this.heardBy.get(device) as Set<Deed>;
    const deed: Deed = {
      device,
      what: `${this.step} ${device.name} ${what}`,
      heard: new Set(heard),
      inReach: new Set(device.isOnline ? [...heard, ...this.onServer] : heard),
      written,
      mayBeLost: false,
      isBackdated: device.aheadMs <= -86_400_000,
    };
    heard.add(deed);
    this.deeds.push(deed);
  }

  /** Something that happens to a phone, or to all. */
  tell(event: string): void {
    this.events.push(`${this.step} ${event}`);
  }

  /** A phone begins to tell the server what it has, and to hear the rest; what is given is called when it has. */
  beginExchange(device: Device): () => void {
    const heard = this.heardBy.get(device) as Set<Deed>;
    const [told, news] = [[...heard], [...this.onServer]];
    return () => {
      for (const deed of told) this.onServer.add(deed);
      // A row that was written meanwhile has stayed as it was, whatever came: the next exchange settles it.
      if (heard.size === told.length) for (const deed of news) heard.add(deed);
      this.exchangedAt.set(device, this.deeds.length);
    };
  }

  /** A server that went back to a backup doesn't know the phone any more, and has told it nothing since. */
  noteUnknown(device: Device): void {
    const exchangedAt = this.exchangedAt.get(device) ?? 0;
    const since = this.serverWentBackAt.find((at) => at >= exchangedAt) ?? this.deeds.length;
    for (const deed of this.deeds.slice(since)) if (deed.device === device) deed.inReach = deed.heard;
  }

  /** What is given is called when the phone has gone back to how it is now. */
  noteBackup(device: Device): () => void {
    const known = new Set(this.heardBy.get(device));
    return () => {
      this.heardBy.set(device, new Set(known));
      this.noteForgotten();
    };
  }

  /** The same for the server. */
  noteServerBackup(): () => void {
    const known = new Set(this.onServer);
    return () => {
      this.onServer = new Set(known);
      this.serverWentBackAt.push(this.deeds.length);
      this.noteForgotten();
    };
  }

  private noteForgotten(): void {
    const memories = [this.onServer, ...this.heardBy.values()];
    for (const deed of this.deeds) deed.mayBeLost ||= !memories.some((memory) => memory.has(deed));
  }

  /** What was done again by somebody whose phone could have known that it was done. */
  findDoneTwice(): string[] {
    const done = new Map<string, Deed>();
    return this.deeds.flatMap((deed) =>
      deed.written.flatMap(({ table, id, before, after }) => {
        if (isDone(table, before) === isDone(table, after)) return [];
        const first = done.get(id);
        if (isDone(table, after)) done.set(id, deed);
        else done.delete(id);
        const isAgain = first && isDone(table, after) && deed.inReach.has(first);
        return isAgain && isByHand(deed, String(after?.id)) ? `${id} is done twice` : [];
      }),
    );
  }

  /** What has become of people's changes: each is there, unless somebody who had heard of it made another. */
  findLostChanges(rows: ReadonlyMap<string, Row>): string[] {
    const changes = new Map<string, Change[]>();
    for (const deed of this.deeds) {
      for (const written of deed.written) {
        const change = { deed, parts: changedParts(written), isNew: !written.before };
        if (change.parts.size > 0) changes.set(written.id, [...(changes.get(written.id) ?? []), change]);
      }
    }
    return [...changes].flatMap(([id, ofRow]) => {
      const table = id.split(' ', 1)[0] as TableName;
      const row = rows.get(id) ?? null;
      const now = partsOf(table, row);
      return [...new Set([wholeRow, ...now.keys()])].flatMap((part) => {
        // What somebody has ended stays so, whoever goes on with it.
        if (part !== wholeRow && row && hasEnded(allTables[table], row) && part === endingPart(allTables[table]))
          return [];
        const latest = latestOf(part, ofRow);
        const value = now.get(part) ?? 'deleted';
        // Of versions that were made apart of a row that counts as a whole one stays, and clocks say which.
        const isRace = part === wholeRow && latest.length > 1;
        const mayBeOlder = ({ deed }: Change) => deed.mayBeLost || (isRace && deed.isBackdated);
        const isThere = latest.some((change) => mayBeOlder(change) || change.parts.get(part) === value);
        return latest.length === 0 || isThere ? [] : `${id} has lost a change of ${part}: it is ${value}`;
      });
    });
  }

  /**
   * A phone and the server went back to backups, and what was done is lost with them, but for the half that others had
   * pulled by then.
   */
  isHalfLost(finding: string): boolean {
    return this.deeds.some((deed) => deed.mayBeLost && rowsOf(deed, finding).length > 0);
  }

  /** The steps that had to do with a finding, and which of them people had heard of; then all that went wrong. */
  storyOf(finding: string): string {
    const steps: Deed[] = [];
    const story = this.deeds.flatMap((deed) => {
      const rows = rowsOf(deed, finding);
      if (rows.length === 0) return [];
      const known = steps.filter((step) => deed.heard.has(step)).map(({ what }) => what.split(' ', 1));
      steps.push(deed);
      const changes = rows.map((row) => `${row.table} ${[...changedParts(row).values()].join(' ')}`.slice(0, 300));
      return `${deed.what}, knowing ${known.join(' ') || 'nothing'}: ${changes.join('; ')}`;
    });
    return [...story, ...this.events].join('\n');
  }
}

/** What people do to a document leaves a note of its own. Phones that put in order what several have done leave none. */
const isByHand = ({ written }: Deed, id: string): boolean =>
  written.some(({ before, after }) => !before && Object.values(after ?? {}).includes(id));

/** What a finding begins with: a row's table and id, or "document" and the id that its entries name. */
function rowsOf({ written }: Deed, finding: string): Written[] {
  const [table, id = ''] = finding.split(' ', 2);
  return written.filter((row) =>
    table === 'document' ? JSON.stringify([row.before, row.after]).includes(id) : row.id === `${table} ${id}`,
  );
}

/** The changes of a part that nobody has replaced who had heard of them. Whoever changes a row has heard that it is there. */
function latestOf(part: string, changes: readonly Change[]): Change[] {
  const ofPart = changes.filter(({ parts }) => parts.has(part));
  const isOnlyStart = changes.filter(({ isNew }) => isNew).length === 1;
  return ofPart.filter(
    (change) =>
      !ofPart.some(
        ({ deed }) =>
          deed !== change.deed && !deed.mayBeLost && (deed.heard.has(change.deed) || (change.isNew && isOnlyStart)),
      ),
  );
}

function watchTable({ name, columns }: SyncedTable): string {
  const row = (version: string) => `json_array(${[...columns.keys()].map((column) => `${version}."${column}"`)})`;
  return [
    ['INSERT', 'NULL', row('NEW')],
    ['UPDATE', row('OLD'), row('NEW')],
    ['DELETE', row('OLD'), 'NULL'],
  ]
    .map(
      ([event, before, after]) => `CREATE TEMP TRIGGER seen_${event}_${name} AFTER ${event} ON main."${name}"
        WHEN (SELECT value FROM main.sync_flags WHERE key = 'applying') IS NOT '1'
        BEGIN INSERT INTO written VALUES ('${name}', ${before}, ${after}); END;`,
    )
    .join('\n');
}

/** Each row that was written since the last time, as it was then and as it is now. */
function readWritten(database: AppDatabase): Written[] {
  const rows = new Map<string, Written>();
  const entries = database.selectAll<{ table: TableName; before: string | null; after: string | null }>(
    'SELECT table_name AS "table", before, after FROM temp.written ORDER BY rowid',
  );
  database.execute('DELETE FROM temp.written');
  for (const { table, ...versions } of entries) {
    const { columns, key, filter } = syncedTables(database).get(table) as SyncedTable;
    const read = (json: string | null): Row | null => {
      const values = json === null ? null : (JSON.parse(json) as unknown[]);
      // What SQLite has just made as JSON it also gives as such.
      const text = (value: unknown) => (typeof value === 'object' && value ? JSON.stringify(value) : value);
      return values && Object.fromEntries([...columns.keys()].map((column, index) => [column, text(values[index])]));
    };
    const [before, after] = [read(versions.before), read(versions.after)];
    const named = (after ?? before) as Row;
    if (filter && !filter.values.includes(String(named[filter.column]))) continue;
    const id = `${table} ${key.map((column) => named[column]).join('|')}`;
    const earlier = [...(rows.get(id)?.earlier ?? []), before];
    rows.set(id, { table, id, before: earlier[0] as Row | null, after, earlier });
  }
  return [...rows.values()].filter(({ before, after }) => before || after);
}
