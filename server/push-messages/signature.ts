import { createECDH, createPrivateKey, type KeyObject, sign } from 'node:crypto';
import { deriveKey } from '../sealed.ts';

interface SigningKey {
  /** What browsers know this server by, in base64url. */
  publicKey: string;
  privateKey: KeyObject;
}

/** The same for all servers that share a secret key, so none needs to be stored. */
export function signingKey(secretKey: string): SigningKey {
  const secret = deriveKey(secretKey, 'push messages');
  const pair = createECDH('prime256v1');
  pair.setPrivateKey(secret);
  const point = pair.getPublicKey();
  const [x, y, d] = [point.subarray(1, 33), point.subarray(33), secret].map((part) => part.toString('base64url'));
  return {
    publicKey: point.toString('base64url'),
    privateKey: createPrivateKey({ format: 'jwk', key: { kty: 'EC', crv: 'P-256', x, y, d } }),
  };
}

/** Proves to a push service who sends, as RFC 8292 wants it: good for an hour, and for this service alone. */
export function authorization({ publicKey, privateKey }: SigningKey, endpoint: string, contact: string | null): string {
  const claims = {
    aud: new URL(endpoint).origin,
    exp: Math.floor(Date.now() / 1000) + 3600,
    ...(contact !== null && { sub: contact }),
  };
  const signed = [{ typ: 'JWT', alg: 'ES256' }, claims]
    .map((part) => Buffer.from(JSON.stringify(part)).toString('base64url'))
    .join('.');
  const signature = sign('sha256', Buffer.from(signed), { key: privateKey, dsaEncoding: 'ieee-p1363' });
  return `vapid t=${signed}.${signature.toString('base64url')}, k=${publicKey}`;
}
