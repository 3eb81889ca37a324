import { isIPv6 } from 'node:net';
import { getConnInfo } from '@hono/node-server/conninfo';
import type { Context, ErrorHandler, MiddlewareHandler } from 'hono';
import { routePath } from 'hono/route';
import * as v from 'valibot';
import { AppError, fail } from '../src/core/errors.ts';
import { readJson, type Shape } from '../src/core/json.ts';
import { Refusal } from './refusal.ts';

export async function readBody<Value>(context: Context, shape: Shape<Value>): Promise<Value> {
  const json = await context.req.text();
  return (hasTooManyParts(json) ? null : readJson(json, shape)) ?? fail(unclearRequest());
}

/** Two letters make an object. Ten million of them would keep all others waiting for seconds. */
function hasTooManyParts(json: string): boolean {
  let left = 500_000;
  for (let at = 0; at < json.length && left > 0; at++) if (json[at] === '{' || json[at] === '[') left--;
  return left === 0;
}

/** Else nobody knows how much is on its way before it has taken its room. Browsers and proxies say so by themselves. */
export const requireLength: MiddlewareHandler = async ({ req }, next) => {
  if (req.header('transfer-encoding')) throw new Refusal(411, 'LENGTH_REQUIRED', 'Content-Length tidak ada.');
  await next();
};

export const readQuery = <Value>(context: Context, shape: Shape<Value>): Value => read(context.req.query(), shape);

export const readForm = async <Value>(context: Context, shape: Shape<Value>): Promise<Value> =>
  read(await context.req.parseBody(), shape);

export function read<Value>(said: unknown, shape: Shape<Value>): Value {
  const result = v.safeParse(shape, said);
  return result.success ? result.output : fail(unclearRequest());
}

export const unclearRequest = () =>
  new Refusal(400, 'VALIDATION', 'Server tidak mengerti permintaan ini. Perbarui aplikasi lalu coba lagi.');

export const bearerToken = (context: Context): string =>
  /^Bearer (.+)$/.exec(context.req.header('authorization') ?? '')?.[1] ?? '';

export const answerError: ErrorHandler = (error, context) => {
  if (error instanceof AppError) {
    const status = error instanceof Refusal ? error.status : 400;
    return context.json({ code: error.code, message: error.message }, status);
  }
  // Messages of the database quote what a shop has sent; where it happened is enough to find the fault.
  console.error(error.name, 'code' in error ? error.code : '', error.stack?.match(/^ {4}at .*$/gm)?.join('\n'));
  return context.json({ code: 'SERVER_ERROR', message: 'Server sedang bermasalah. Coba lagi sebentar lagi.' }, 500);
};

/** Names the call, not what stands in its address: no names, numbers or tokens. */
export const logRequest: MiddlewareHandler = async (context, next) => {
  const start = performance.now();
  await next();
  const milliseconds = Math.round(performance.now() - start);
  const { req, res } = context;
  console.log(`${new Date().toISOString()} ${req.method} ${routePath(context)} ${res.status} ${milliseconds} ms`);
};

/** For limits: whoever has one address of IPv6 has all that begin with the same 64 bits. */
export function callerNetwork(context: Context): string {
  const address = callerAddress(context).replace(/^::ffff:(?=\d+\.)/i, '');
  if (!isIPv6(address)) return address;
  const [start = [], end = []] = address.split('::').map((part) => part.split(':').filter(Boolean));
  const zeros = Array(Math.max(0, 8 - start.length - end.length)).fill('0');
  return [...start, ...zeros, ...end]
    .slice(0, 4)
    .map((group) => Number.parseInt(group, 16).toString(16))
    .join(':');
}

/** Phones need https, so there is a proxy in front, on this machine or beside it, and it says who really asks. */
export function callerAddress(context: Context): string {
  const { address = '' } = getConnInfo(context).remote;
  const forwarded = context.req.header('x-forwarded-for')?.split(',').at(-1)?.trim();
  return (isNear.test(address) && forwarded) || address;
}

const isNear = /^(::1$|f[cd]|(::ffff:)?(127|10|192\.168|172\.(1[6-9]|2\d|3[01]))\.)/;
