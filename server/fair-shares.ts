import { setImmediate as breathe, setTimeout as pause } from 'node:timers/promises';
import type { Context } from 'hono';
import type { Device } from './context.ts';
import { callerNetwork } from './http.ts';
import { unpack, unpackedSize } from './packed-body.ts';
import { Refusal } from './refusal.ts';
import { isProven } from './room.ts';

const mostBytes = 80 * 1024 * 1024;
/** What a request takes besides its body while it waits. */
const leastBytes = 50_000;
/** What somebody sells within minutes is less. */
const fewBytes = 500_000;
/** More than a phone sends at once, but for photos. */
const manyBytes = 2_000_000;

/** What is here of somebody's requests, and the room that they share with others. */
interface Share {
  bytes: number;
  most: number;
  within: Share | null;
}

interface Line {
  /** The end of the last one that waits or is answered. */
  end: Promise<unknown>;
}

interface Guest extends Share, Line {
  /** When its share of the time will have made up for what was done for it. */
  evenAt: number;
}

/**
 * Keeps somebody who wants very much from taking the memory and the time of all others. Each guest has one request answered
 * after the other and, while others ask too, gets a quarter of the time. A guest is a device of a shop; those that the server
 * hardly knows are one guest for each address. Each server process protects itself, so it counts for itself.
 */
export class FairShares {
  private readonly guests = new Map<string, Guest>();
  /** Whoever has one network may have a thousand: all strangers share some memory, and take turns with what is large. */
  private readonly strangers: Guest = newGuest(2 * mostBytes, null);
  /** So do shops among themselves: a stranger may wait until a store counts as one, and let a thousand devices in. */
  private readonly shops: Guest = newGuest(8 * mostBytes, null);
  /** Pages are for everybody, and a thousand visitors may come at once. */
  private readonly visitors: Line = { end: Promise.resolve() };
  private latest: Guest | null = null;
  private answering = 0;
  /** When a guest last came after another one. */
  private sharedAt = Number.NEGATIVE_INFINITY;
  /** Calls that have their place. The router comes twice with one whose address holds a "*" or ":id" to the letter. */
  private readonly placed = new WeakSet<Context>();

  /** The answer learns how many bytes the request has brought, or what is in a packed one. */
  async take(
    context: Context,
    device: Device | null,
    answer: (bytes: number) => Promise<void>,
    isPacked = false,
  ): Promise<void> {
    // It would wait for itself, and everybody behind it.
    if (this.placed.has(context)) return answer(0);
    this.placed.add(context);
    const network = callerNetwork(context);
    const shop = isProven(device) ? device : null;
    const guest = shop
      ? this.find(shop.id, this.find(shop.storeId, this.shops, 2 * mostBytes))
      : this.find(network, this.strangers);
    // Neighbours behind one address wait for one request of each other, not for all.
    const own = device && !shop ? this.find(`${device.id} ${network}`, guest) : guest;
    this.noteVisit(guest);
    let taken = 0;
    const hold = (bytes: number) => {
      takeRoom(own, bytes);
      taken += bytes;
    };
    try {
      // Before its turn: a slow line keeps nobody waiting.
      const body = await receive(context, hold);
      const bytes = isPacked ? unpackedSize(body) : body.length;
      hold(leastBytes + (isPacked ? bytes : 0));
      // What is read takes many times the room.
      const isLarge = bytes > manyBytes;
      const crowd = isLarge ? (shop ? this.shops : this.strangers) : device ? null : this.visitors;
      const work = async () => {
        if (isPacked) context.req.raw = new Request(context.req.raw, { body: await unpack(body, bytes) });
        await answer(bytes);
      };
      const turn = () => inLine(guest, () => this.giveTurn(guest, bytes, crowd, work));
      await (own === guest ? turn() : inLine(own, turn));
    } finally {
      takeRoom(own, -taken);
    }
  }

  private find(name: string, within: Share, most = mostBytes): Guest {
    const known = this.guests.get(name);
    if (known) return known;
    if (this.guests.size > 10_000) {
      const now = performance.now();
      for (const [other, { bytes, evenAt }] of this.guests) if (bytes === 0 && evenAt < now) this.guests.delete(other);
    }
    const guest = newGuest(most, within);
    this.guests.set(name, guest);
    return guest;
  }

  private noteVisit(guest: Guest): void {
    if (this.latest !== null && this.latest !== guest) this.sharedAt = performance.now();
    this.latest = guest;
  }

  private async giveTurn(guest: Guest, bytes: number, crowd: Line | null, answer: () => Promise<void>): Promise<void> {
    const isShared = performance.now() - this.sharedAt < 10_000;
    // What is done quickly needs no rest, and nobody waits until the phone gives up.
    const rest = Math.min(guest.evenAt - performance.now() - 500, 10_000);
    if (isShared && rest > 0) await pause(rest);
    const work = async () => {
      const start = performance.now();
      this.answering += 1;
      try {
        await answer();
      } finally {
        // Whoever had to wait for others isn't to blame for it. To receive it took time, too.
        const taken = (performance.now() - start) / this.answering + bytes / 100_000;
        this.answering -= 1;
        guest.evenAt = Math.max(guest.evenAt, start) + 4 * taken;
      }
    };
    await (crowd ? inCrowd(crowd, work) : work());
  }
}

const newGuest = (most: number, within: Share | null): Guest => {
  return { bytes: 0, most, within, end: Promise.resolve(), evenAt: 0 };
};

/**
 * Nobody gets more than is then left for all others, and a quarter is for those who want little. So they find room, however
 * many others take much.
 */
function takeRoom(share: Share, bytes: number): void {
  const { within } = share;
  const wanted = share.bytes + bytes;
  const left = within && wanted > fewBytes ? 0.75 * within.most - within.bytes - bytes : share.most;
  if (bytes > 0 && wanted > Math.min(share.most, left)) {
    throw new Refusal(429, 'TOO_MANY_REQUESTS', 'Server sedang sibuk. Coba lagi sebentar lagi.');
  }
  if (within) takeRoom(within, bytes);
  share.bytes = wanted;
}

const largeBodies: Line = { end: Promise.resolve() };

/** Reads what a request brings. What it has only announced takes no room. */
async function receive({ req }: Context, hold: (bytes: number) => void): Promise<Buffer> {
  if (!req.raw.body) return Buffer.alloc(0);
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of req.raw.body.values({ preventCancel: true })) {
    hold(chunk.byteLength);
    chunks.push(chunk);
    size += chunk.byteLength;
    // Others are heard between any two pieces, however many send much at once.
    if (size > fewBytes) await inLine(largeBodies, () => breathe());
  }
  const body = Buffer.concat(chunks);
  req.raw = new Request(req.raw, { body });
  return body;
}

function inLine<Result>(line: Line, work: () => Promise<Result>): Promise<Result> {
  const turn = line.end.then(work);
  line.end = turn.catch(() => undefined);
  return turn;
}

/** After each of them, whoever stands in no line has the server for as long. */
function inCrowd(line: Line, work: () => Promise<void>): Promise<void> {
  return new Promise((resolve, reject) => {
    void inLine(line, async () => {
      const start = performance.now();
      await work().then(resolve, reject);
      await pause(performance.now() - start);
    });
  });
}
