import { createCipheriv, createECDH, type ECDH, hkdfSync, randomBytes } from 'node:crypto';

/** A browser's own keys, in base64url: only it can read what is encrypted for them. */
interface ReceiverKeys {
  p256dh: string;
  auth: string;
}

const recordBytes = 4096;

/**
 * The body of a push message, as RFC 8291 wants it. Each message has a key pair and a salt of its own; only a test knows
 * them beforehand.
 */
export function encrypt(
  text: string,
  receiver: ReceiverKeys,
  sender = newKeyPair(),
  salt = randomBytes(16),
): Buffer<ArrayBuffer> {
  const senderKey = sender.getPublicKey();
  const secret = sender.computeSecret(receiver.p256dh, 'base64url');
  const cipher = createCipheriv('aes-128-gcm', ...contentKey(secret, receiver, senderKey, salt));
  const head = Buffer.alloc(5);
  head.writeUInt32BE(recordBytes);
  head.writeUInt8(senderKey.length, 4);
  // The 2 ends the last record, and there is only one.
  const content = [cipher.update(text, 'utf8'), cipher.update('\x02', 'latin1'), cipher.final(), cipher.getAuthTag()];
  return Buffer.concat([salt, head, senderKey, ...content]);
}

/** With its nonce, from the secret that both sides find with the other's public key. */
export function contentKey(
  secret: Buffer,
  { p256dh, auth }: ReceiverKeys,
  senderKey: Buffer,
  salt: Buffer,
): [key: Buffer, nonce: Buffer] {
  const use = Buffer.concat([Buffer.from('WebPush: info\0'), Buffer.from(p256dh, 'base64url'), senderKey]);
  const own = derive(secret, Buffer.from(auth, 'base64url'), use, 32);
  return [derive(own, salt, 'Content-Encoding: aes128gcm\0', 16), derive(own, salt, 'Content-Encoding: nonce\0', 12)];
}

function newKeyPair(): ECDH {
  const pair = createECDH('prime256v1');
  pair.generateKeys();
  return pair;
}

const derive = (secret: Buffer, salt: Buffer, use: Buffer | string, bytes: number): Buffer =>
  Buffer.from(hkdfSync('sha256', secret, salt, use, bytes));
