const digitsOf = (text: string): string => text.replace(/\D/g, '');

/** An Indonesian number as "+62…", or null when it isn't one. This is what staff and imports may enter. */
export function toInternationalPhone(text: string | null): string | null {
  if (text === null) return null;
  let number = text.replace(/[ \t\n\v\f\r().-]/g, '');
  if (number.startsWith('+')) {
    if (!number.startsWith('+62')) return null;
    number = number.slice(1);
  }
  const subscriber = /^(?:62|0|(?=8))([1-9]\d{7,11})$/.exec(number)?.[1];
  return subscriber === undefined ? null : `+62${subscriber}`;
}

/** The same for what the public sees, where foreign numbers may stand with the code of their country. */
export function normaliseWhatsapp(text: string): string | null {
  const indonesian = toInternationalPhone(text);
  if (indonesian) return indonesian;
  const number = text.replace(/[\s().-]/g, '').replace(/^00/, '+');
  return /^\+(?!62)[1-9]\d{6,14}$/.test(number) ? number : null;
}

/** As WhatsApp knows a number: "+" names its country, and what else begins with 0 or 8 is Indonesian. */
export function whatsAppNumber(phone: string): string {
  const digits = digitsOf(phone);
  return /^\D*\+/.test(phone) ? digits : digits.replace(/^0|^(?=8)/, '62');
}

/** An Indonesian mobile number as "62812…"; null for all that WhatsApp wouldn't find here. Debts are reminded of there. */
export function debtWhatsAppNumber(phone: string | null): string | null {
  const digits = digitsOf(phone ?? '');
  const isForeign = phone?.trim().startsWith('+') && !digits.startsWith('62');
  const subscriber = /^(?:62|0)?(8\d{7,11})$/.exec(digits)?.[1];
  return subscriber === undefined || isForeign ? null : `62${subscriber}`;
}

/** A number as people dial it, "0812…", however it was typed. Only in this form are two numbers compared. */
export function toLocalPhone(phone: string | null): string {
  const digits = digitsOf(phone ?? '');
  if (digits.startsWith('62')) return `0${digits.slice(2)}`;
  return digits.startsWith('8') ? `0${digits}` : digits;
}

const bareSql = [' ', '-', '+', '.', '(', ')'].reduce((sql, mark) => `replace(${sql}, '${mark}', '')`, 'phone');

/**
 * The column "phone" in the form of `toLocalPhone`, or the empty text where SQL can't tell because somebody wrote words
 * beside it. Indexed in this form. It only narrows what is read; `toLocalPhone` decides.
 */
export const localPhoneSql = `CASE WHEN ${bareSql} GLOB '*[^0-9]*' THEN '' WHEN ${bareSql} GLOB '62*' THEN '0' || substr(${bareSql}, 3) WHEN ${bareSql} GLOB '8*' THEN '0' || ${bareSql} ELSE ${bareSql} END`;

/** Shorter numbers are extensions or typing errors: two customers may share one and still be two people. */
export const isComparablePhone = (localPhone: string): boolean => localPhone.length >= 6;

/** What to look for within stored numbers; empty when the text is no part of a number. */
export const searchPhoneDigits = (text: string): string =>
  /\p{Letter}/u.test(text) ? '' : digitsOf(text).replace(/^62/, '0');

/** Where that is looked for. Indexed in this form: a query that writes it differently reads every customer's record. */
export const plainPhoneSql = "replace(replace(phone, '-', ''), ' ', '')";
