/** What was searched for in vain, as the first fields of a new customer. */
export function newCustomerFromSearch(text: string): { name: string; phone: string } {
  const typed = text.trim();
  return /^\d+$/.test(typed.replace(/[\s+-]/g, '')) ? { name: '', phone: typed } : { name: typed, phone: '' };
}
