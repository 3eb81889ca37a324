import { setTimeout as pause } from 'node:timers/promises';
import { Hono } from 'hono';
import { expect, test } from 'vitest';
import { FairShares } from './fair-shares.ts';
import { readSettings } from './settings.ts';
import { database } from './testing/test-database.ts';

test('who has kept the server busy lets others go first, but needn’t wait when there is nobody else', async () => {
  const shares = new FairShares({ database, settings: readSettings({}) });
  const order: string[] = [];
  const server = new Hono()
    .use((context, next) => shares.take(context, null, next))
    .get('/:name/:milliseconds', async (context) => {
      await pause(Number(context.req.param('milliseconds')));
      order.push(context.req.param('name'));
      return context.body(null);
    });
  const connection = { incoming: { socket: { remoteAddress: '127.0.0.1' } } };
  const ask = async (name: string, milliseconds = 0) =>
    server.request(`/${name}/${milliseconds}`, { headers: { 'x-forwarded-for': name.slice(0, -1) } }, connection);
  await ask('greedy1', 300);
  await ask('greedy2', 300);
  await ask('modest1');
  await Promise.all([ask('greedy3'), ask('modest2').then(() => ask('modest3'))]);
  expect(order).toEqual(['greedy1', 'greedy2', 'modest1', 'modest2', 'modest3', 'greedy3']);
});
