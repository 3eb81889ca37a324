import { parseYmd, ymdText } from '../core/dates.ts';
import { invalidError, validationError } from '../core/errors.ts';
import { isEmailAddress, trimOrNull, withSingleBlanks } from '../core/texts.ts';

export function checkCustomerName(text: string): string {
  const name = withSingleBlanks(text.trim());
  if (name === '') throw validationError('Nama pelanggan wajib diisi', 'name');
  if (name.length > 120) throw validationError('Nama pelanggan maksimal 120 karakter', 'name');
  return name;
}

export function validateEmail(text: string | null): string | null {
  const email = trimOrNull(text);
  if (email === null) return null;
  if (email.length > 120) throw validationError('Email maksimal 120 karakter', 'email');
  if (!isEmailAddress(email)) throw validationError('Format email tidak valid', 'email');
  return email;
}

export function checkBirthDate(text: string): string | null {
  const date = trimOrNull(text);
  if (date === null) return null;
  if (!/^\d{4}-\d{2}-\d{2}$/.test(date)) throw invalidError('Format tanggal lahir YYYY-MM-DD', 'birthDate');
  const isInCalendar = parseYmd(date).toISOString().slice(5, 10) === date.slice(5);
  if (!isInCalendar) throw invalidError(`Tanggal lahir tidak ada di kalender: ${date}`, 'birthDate');
  if (date < '1900') throw invalidError('Tahun lahir paling awal 1900', 'birthDate');
  if (date > ymdText(new Date())) throw invalidError('Tanggal lahir tidak boleh di masa depan', 'birthDate');
  return date;
}

export function checkCustomerGroup(text: string): string | null {
  const group = trimOrNull(text);
  if (group !== null && group.length > 40)
    throw validationError('Grup pelanggan maksimal 40 karakter', 'customerGroup');
  return group;
}

export function checkCreditLimit(limit: number): number {
  if (limit < 0) throw validationError('Limit piutang tidak boleh minus', 'creditLimit');
  return limit;
}
