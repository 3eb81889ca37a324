import { createDecipheriv, createECDH } from 'node:crypto';
import type { PushedNews } from '../../src/core/server-api/push-messages.ts';
import { contentKey } from '../push-messages/encryption.ts';

const browser = createECDH('prime256v1');
browser.generateKeys();
const keys = { p256dh: browser.getPublicKey('base64url'), auth: 'BTBZMqHH6r4Tts7J_aSIgg' };

/** What a browser says when it has subscribed to push messages. */
export const subscriptionTo = (name: string): string =>
  JSON.stringify({ endpoint: `https://fcm.googleapis.com/fcm/send/${name}`, expirationTime: null, keys });

/** What that browser reads when it gets one. */
export function readPushed(body: Buffer): PushedNews {
  const [salt, senderKey, content] = [body.subarray(0, 16), body.subarray(21, 86), body.subarray(86, -16)];
  const key = contentKey(browser.computeSecret(senderKey), keys, senderKey, salt);
  const decipher = createDecipheriv('aes-128-gcm', ...key).setAuthTag(body.subarray(-16));
  const text = decipher.update(content, undefined, 'utf8') + decipher.final('utf8');
  // The last character ends the record.
  return JSON.parse(text.slice(0, -1));
}
