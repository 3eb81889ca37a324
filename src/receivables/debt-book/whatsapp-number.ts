/** An Indonesian mobile number as "62812…"; null for all that WhatsApp wouldn't find here. */
export function debtWhatsAppNumber(phone: string | null): string | null {
  const digits = (phone ?? '').replace(/\D/g, '');
  const isForeign = phone?.trim().startsWith('+') && !digits.startsWith('62');
  const subscriber = /^(?:62|0)?(8\d{7,11})$/.exec(digits)?.[1];
  return subscriber === undefined || isForeign ? null : `62${subscriber}`;
}
