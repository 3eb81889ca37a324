import * as v from 'valibot';
import { orNull, readJsonObject } from '../../src/core/json.ts';
import type { SendMessagesAnswer, WhatsAppRequest } from '../../src/core/server-api/messages.ts';

/** A store's number at WhatsApp, and how it writes. */
export interface WhatsAppNumber extends Omit<WhatsAppRequest, 'enabled' | 'accessToken'> {
  accessToken: string;
}

interface Outcome extends Omit<SendMessagesAnswer['results'][number], 'id'> {
  /** With this token nothing goes any more. */
  isTokenRefused?: true;
  /** WhatsApp may have taken it all the same. */
  isUnanswered?: true;
}

export const unanswered = { status: 'RETRY', error: 'WhatsApp belum menjawab' } as const;

/** What isn't the message's own fault goes another time. */
export async function postMessage(
  whatsAppUrl: string,
  number: WhatsAppNumber,
  to: string,
  text: string,
): Promise<Outcome> {
  try {
    const answer = await fetch(`${whatsAppUrl}/${number.phoneNumberId}/messages`, {
      method: 'POST',
      headers: { authorization: `Bearer ${number.accessToken}`, 'content-type': 'application/json' },
      body: JSON.stringify({ messaging_product: 'whatsapp', to, ...contentOf(number, text) }),
      // The device waits for 20 seconds, and hears the answer when it asks again.
      signal: AbortSignal.timeout(60_000),
    });
    if (answer.ok) return { status: 'SENT' };
    const error = readJsonObject(await answer.text(), errorShape)?.error;
    // What stands in between, such as a proxy, may answer with 401 too, but not with WhatsApp's code.
    const isTokenRefused = error?.code === 190 || (error?.code === 0 && answer.status === 401);
    // Its own words may hold the token.
    if (isTokenRefused) return { status: 'RETRY', error: 'WhatsApp menolak token toko', isTokenRefused };
    const isFinal = answer.status === 400 && !passingTroubles.has(error?.code ?? 0);
    return { status: isFinal ? 'FAILED' : 'RETRY', error: error?.message ?? `WhatsApp: HTTP ${answer.status}` };
  } catch (error) {
    if (error instanceof Error && error.name === 'TimeoutError') return { ...unanswered, isUnanswered: true };
    return { status: 'RETRY', error: 'WhatsApp tidak bisa dihubungi' };
  }
}

function contentOf({ mode, templateName, templateLang }: WhatsAppNumber, text: string): object {
  if (mode === 'text') return { type: 'text', text: { body: text } };
  // What is put into a template may hold no line breaks and no long gaps.
  const parameters = [{ type: 'text', text: text.trim().replace(/\s+/g, ' ') }];
  const template = { name: templateName, language: { code: templateLang }, components: [{ type: 'body', parameters }] };
  return { type: 'template', template };
}

const errorShape = v.object({
  error: orNull(v.object({ code: orNull(v.number()), message: orNull(v.string()) })),
});

/** Refused with status 400 like a faulty message: unknown trouble, and limits for the app, the number and the receiver. */
const passingTroubles = new Set([1, 2, 4, 80007, 130429, 131048, 131056]);
