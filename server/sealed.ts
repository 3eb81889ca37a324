import { createCipheriv, createDecipheriv, hkdfSync, randomBytes } from 'node:crypto';

const algorithm = 'aes-256-gcm';

/** Encrypts what the database must not give away. Only its owner's name opens it again. */
export function seal(secretKey: string, owner: string, text: string): string {
  const start = randomBytes(12);
  const cipher = createCipheriv(algorithm, keyOf(secretKey), start).setAAD(Buffer.from(owner));
  const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
  return Buffer.concat([start, cipher.getAuthTag(), sealed]).toString('base64');
}

/** Null when it was sealed with another key. */
export function unseal(secretKey: string, owner: string, sealed: string): string | null {
  const bytes = Buffer.from(sealed, 'base64');
  const decipher = createDecipheriv(algorithm, keyOf(secretKey), bytes.subarray(0, 12))
    .setAAD(Buffer.from(owner))
    .setAuthTag(bytes.subarray(12, 28));
  try {
    return decipher.update(bytes.subarray(28), undefined, 'utf8') + decipher.final('utf8');
  } catch {
    return null;
  }
}

const keyOf = (secretKey: string): Buffer => deriveKey(secretKey, 'sealed');

/** 32 bytes for one use of the server's secret key. They say nothing of it, nor of those for another use. */
export const deriveKey = (secretKey: string, use: string): Buffer =>
  Buffer.from(hkdfSync('sha256', secretKey, '', use, 32));
