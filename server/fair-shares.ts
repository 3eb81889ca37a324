import { setTimeout as pause } from 'node:timers/promises';
import type { Context, Next } from 'hono';
import type { Device, ServerContext } from './context.ts';
import { callerNetwork } from './http.ts';
import { Refusal } from './refusal.ts';
import { isProven, withRoom } from './room.ts';

const mostBytes = 64 * 1024 * 1024;
/** What a request takes besides its body. */
const leastBytes = 500_000;

interface Guest {
  /** Of the requests that are here now. */
  bytes: number;
  /** The end of the last one. */
  line: Promise<unknown>;
  /** When its share of the time will have made up for what was done for it. */
  evenAt: number;
}

/**
 * Keeps somebody who wants very much from taking the memory, the time and the disk of all others. Each guest has one request
 * answered after the other and, while others ask too, gets a quarter of the time. A guest is a device of a shop; those that
 * the server hardly knows are one guest for each address. Each server process protects itself, so it counts for itself.
 */
export class FairShares {
  private readonly guests = new Map<string, Guest>();
  private latest: Guest | null = null;
  /** When a guest last came after another one. */
  private sharedAt = Number.NEGATIVE_INFINITY;

  constructor(private readonly server: ServerContext) {}

  async take(context: Context, device: Device | null, next: Next): Promise<void> {
    const { req } = context;
    const guest = this.welcome(isProven(device) ? device.id : callerNetwork(context));
    const taken = Math.max(Number(req.header('content-length') ?? 0), leastBytes);
    if (guest.bytes > 0 && guest.bytes + taken > mostBytes) {
      throw new Refusal(429, 'TOO_MANY_REQUESTS', 'Server sedang sibuk. Coba lagi sebentar lagi.');
    }
    guest.bytes += taken;
    try {
      // Before its turn: a slow line keeps nobody waiting.
      const { byteLength } = await req.arrayBuffer();
      const answer = () => (byteLength > 0 ? withRoom(this.server, device, byteLength, next) : next());
      const turn = guest.line.then(() => this.giveTurn(guest, byteLength, answer));
      guest.line = turn.catch(() => undefined);
      await turn;
    } finally {
      guest.bytes -= taken;
    }
  }

  private welcome(who: string): Guest {
    const now = performance.now();
    if (this.guests.size > 10_000) {
      for (const [name, { bytes, evenAt }] of this.guests) if (bytes === 0 && evenAt < now) this.guests.delete(name);
    }
    const guest = this.guests.get(who) ?? { bytes: 0, line: Promise.resolve(), evenAt: 0 };
    this.guests.set(who, guest);
    if (this.latest !== null && this.latest !== guest) this.sharedAt = now;
    this.latest = guest;
    return guest;
  }

  private async giveTurn(guest: Guest, bytes: number, answer: () => Promise<void>): Promise<void> {
    const isShared = performance.now() - this.sharedAt < 10_000;
    // What is done quickly needs no rest, and nobody waits until the phone gives up.
    const rest = Math.min(guest.evenAt - performance.now() - 500, 10_000);
    if (isShared && rest > 0) await pause(rest);
    const start = performance.now();
    try {
      await answer();
    } finally {
      // To receive it took time, too.
      const taken = performance.now() - start + bytes / 100_000;
      guest.evenAt = Math.max(guest.evenAt, start) + 4 * taken;
    }
  }
}
