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

const withoutMarks = (marks: string, phoneSql: string): string =>
  [...marks].reduce((sql, mark) => `replace(${sql}, '${mark}', '')`, phoneSql);

const bareSql = withoutMarks(' -+.()', 'phone');

/**
 * The column "phone" in the form of `toLocalPhone`, or the empty text where SQL can't tell because somebody wrote words
 * beside it. Indexed in this form. It only narrows what is read; `toLocalPhone` decides.
 */
export const localPhoneSql = `CASE WHEN ${bareSql} GLOB '*[^0-9]*' THEN '' WHEN ${bareSql} GLOB '62*' THEN '0' || substr(${bareSql}, 3) WHEN ${bareSql} GLOB '8*' THEN '0' || ${bareSql} ELSE ${bareSql} END`;

/** Shorter numbers are extensions or typing errors: two customers may share one and still be two people. */
export const isComparablePhone = (localPhone: string): boolean => localPhone.length >= 6;

/**
 * What to look for within stored numbers; nothing when the text is no part of one. "628123" may begin with the code of the
 * country, or be the end of "(021) 628-123".
 */
export function searchPhoneDigits(text: string): string[] {
  const digits = /\p{Letter}/u.test(text) ? '' : digitsOf(text);
  return digits === '' ? [] : [...new Set([digits.replace(/^62/, '0'), digits])];
}

/** The column "phone" as indexes hold it: a query that writes it differently reads every customer's record. */
export const plainPhoneSql = "replace(replace(phone, '-', ''), ' ', '')";

/** Of such a number, as "(0812) 3456.7890", the indexes hold only pieces. */
export const isPhoneInPiecesSql = "phone GLOB '*[^0-9 +-]*'";

/** The last ones come along from WhatsApp and from contacts. They look like blanks and hyphens, or like nothing. */
const otherMarks = '+.()\u00a0\u2011\u200e\u202a\u202c\u202d\u2066\u2068\u2069';

/** Where typed digits are looked for: the column "phone" as people dial it. The blank in front marks its beginning. */
export const searchedPhoneSql = `replace(replace(' ' || ${withoutMarks(otherMarks, plainPhoneSql)}, ' 62', ' 0'), ' 8', ' 08')`;
