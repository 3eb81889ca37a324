/** What was searched for in vain, as the first fields of a new customer. */
export function newCustomerFromSearch(text: string): { name: string; phone: string } {
  const typed = text.trim();
  // WhatsApp puts marks around its numbers that nobody sees, and hyphens of its own into them.
  const phone = typed
    .replace(/\p{Cf}/gu, '')
    .replaceAll('\u2011', '-')
    .trim();
  return /^\d+$/.test(phone.replace(/[\s+-]/g, '')) ? { name: '', phone } : { name: typed, phone: '' };
}
