import { whatsAppNumber } from './phone.ts';

/**
 * Opens a chat with whoever has the number; the text stands there ready to be sent. Where a line was too long for a
 * receipt an emoji may be cut in half, which no address can hold.
 */
export const whatsAppLink = (phone: string, text: string): string =>
  `https://wa.me/${whatsAppNumber(phone)}?text=${encodeURIComponent(text.replace(/\p{Surrogate}/gu, ''))}`;

export const telephoneLink = (phone: string): string => `tel:${phone.replace(/[^\d+]/g, '')}`;
