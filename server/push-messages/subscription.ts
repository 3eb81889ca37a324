import * as v from 'valibot';
import { readJson } from '../../src/core/json.ts';

/** Where the makers of browsers take push messages. A device could name any address; the server calls only these. */
const pushServices =
  /^https:\/\/([\w-]+\.)*(fcm\.googleapis\.com|jmt17\.google\.com|push\.services\.mozilla\.com|push\.apple\.com|notify\.windows\.com)\//;

const subscriptionShape = v.object({
  endpoint: v.pipe(v.string(), v.regex(pushServices)),
  keys: v.object({
    p256dh: v.pipe(v.string(), v.regex(/^[\w-]{87}$/)),
    auth: v.pipe(v.string(), v.regex(/^[\w-]{22}$/)),
  }),
});

/** Null for what no browser has made. */
export const readSubscription = (token: string) => readJson(token, subscriptionShape);
