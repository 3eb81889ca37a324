import { Refusal } from './refusal.ts';

const tooManyRequests: readonly [code: string, message: string] = [
  'TOO_MANY_REQUESTS',
  'Terlalu banyak permintaan. Tunggu beberapa menit, lalu coba lagi.',
];

/** Slows down who asks too often. Each server process protects itself, so it counts for itself. */
export class RateLimit {
  private readonly counts = new Map<string, number>();
  private end = 0;

  constructor(
    private readonly most: number,
    private readonly seconds: number,
    private readonly refusal = tooManyRequests,
  ) {}

  count(who: string, amount = 1): void {
    // The time of day may be set back.
    const now = performance.now();
    if (now >= this.end) {
      this.counts.clear();
      this.end = now + this.seconds * 1000;
    }
    const count = (this.counts.get(who) ?? 0) + amount;
    if (count > this.most) throw new Refusal(429, ...this.refusal);
    this.counts.set(who, count);
  }
}
