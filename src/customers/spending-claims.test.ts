import { beforeEach, expect, test, vi } from 'vitest';
import { writeSetting } from '../core/settings.ts';
import { updateSyncSettings } from '../core/sync-settings.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { addLoyaltyPoints, loyaltyPointsBalance } from './loyalty/loyalty-points.ts';

let store: TestStore;
let ani: string;
let asked: string[];
beforeEach(() => {
  vi.setSystemTime('2026-03-02T01:00:00Z');
  store = openWorkshop();
  ani = addCustomer(store, 'Ani');
  addLoyaltyPoints(store.context, { customerId: ani, points: 100, kind: 'EARN', refType: 'sale', note: '' });
  writeSetting(store.database, 'loyalty', { enabled: true });
  updateSyncSettings(store.database, { enabled: true, deviceId: 'd1', deviceCode: 'H1' });
  asked = [];
});

/** A server that answers each path in its way, and everything else with an error. */
function serve(answers: Record<string, object>): void {
  store.server.answer = async (address) => {
    const path = new URL(address).pathname.replace('/api/v1/sync/', '');
    asked.push(path);
    const answer = answers[path];
    if (!answer) throw new Error('out of reach');
    return new Response(JSON.stringify(answer));
  };
}

const redeem = (points: number) => store.call.customers.redeemPointsToBalance(ani, points);

test('points that another device is spending are not spent here, and the refusal names it', async () => {
  serve({ claims: { granted: false, deviceCode: 'H2', holderName: 'Budi' } });
  await expect(redeem(50)).rejects.toMatchObject({
    code: 'CLAIMED_ELSEWHERE',
    message: 'Poin pelanggan ini sedang dipakai di perangkat H2 (Budi). Coba lagi beberapa detik lagi.',
  });
  expect(loyaltyPointsBalance(store.database, ani)).toBe(100);
});

test('what was booked stays booked when the others can not be told, and they are kept waiting', async () => {
  serve({ claims: { granted: true } });
  expect(await redeem(50)).toMatchObject({ pointsLeft: 50 });
  expect(asked).not.toContain('claims/release');
  await expect(redeem(51)).rejects.toThrow('Poin tidak cukup');
  expect(asked).toContain('claims/release');
});
