import { toInternationalPhone } from '../core/formats.ts';

/** A number as "+6281…"; foreign ones need their country code. Null for what is no number. */
export function normaliseWhatsapp(text: string): string | null {
  const indonesian = toInternationalPhone(text);
  if (indonesian) return indonesian;
  const number = text.replace(/[\s().-]/g, '').replace(/^00/, '+');
  return /^\+(?!62)[1-9]\d{6,14}$/.test(number) ? number : null;
}
