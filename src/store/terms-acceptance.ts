/*
 * Writes the owner's consent to the audit log, with the version of the texts, their pages and the
 * device it was given on.
 */
import { writeAuditLog } from '../core/audit.ts';
import { privacyPage, termsPage } from '../core/config/maker-pages.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { nowIso } from '../core/time.ts';

/** The dates of the texts that the owner agrees to. */
const termsVersion = 'syarat:2026-10-24;privasi:2026-10-25';

export function recordTermsAcceptance(database: AppDatabase, deviceModel: string, userId: string): void {
  // Read once, so that the entry's time and the time inside its content are the same.
  const acceptedAt = nowIso();
  const profile = database.selectOne<{ id: string }>('SELECT id FROM business_profile LIMIT 1');
  // Without a business profile the entry is still written, with entityId undefined.
  writeAuditLog(database, userId, 'ACCEPT_TERMS', 'business_profile', {
    entityId: profile?.id,
    at: acceptedAt,
    after: { version: termsVersion, terms: termsPage, privacy: privacyPage, acceptedAt, device: deviceModel },
    note: 'Saya sudah membaca dan menyetujui Syarat Layanan dan Kebijakan Privasi Kovani',
  });
}
