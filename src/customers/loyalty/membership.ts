import { bytesToHex, randomBytes } from '@noble/hashes/utils.js';
import * as v from 'valibot';
import { writeAuditLog } from '../../core/audit.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { updateWhere } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { invalidError } from '../../core/errors.ts';
import { orNull } from '../../core/json.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { readSetting } from '../../core/settings.ts';
import { nowIso } from '../../core/time.ts';
import { validateEmail } from '../customer-fields.ts';
import { getLiveCustomer, requireUnmerged } from '../customer-view.ts';
import { normalizeCode } from './loyalty-settings.ts';

const memberShape = v.object({
  /** What member numbers begin with; it may be empty. */
  prefix: v.fallback(v.pipe(v.string(), v.transform(normalizeCode), v.regex(/^[A-Z0-9]{0,6}$/)), 'M'),
  cardColor: v.fallback(v.pipe(v.string(), v.regex(/^#[0-9a-f]{6}$/i)), '#1e3a8a'),
  programName: orNull(v.pipe(v.string(), v.trim(), v.nonEmpty())),
});

/** How the store's programme for its members looks. */
export const memberSettings = (database: AppDatabase) => readSetting(database, 'crm.member', memberShape);

/**
 * Makes a customer a member and gives the member number, or the one that is there already. An e-mail address is only
 * kept where there was none.
 */
export function registerMember(context: RequestContext, customerId: string, email: string | null): string {
  const { database, session } = context;
  const checkedEmail = validateEmail(email);
  return runInTransaction(database, () => {
    const customer = getLiveCustomer(database, customerId);
    requireUnmerged(customer);
    if (checkedEmail !== null && customer.email === null) {
      updateWhere(database, 'customers', { email: checkedEmail }, 'id = ?', [customerId]);
      writeAuditLog(database, session.userId, 'UPDATE', 'customers', {
        entityId: customerId,
        before: { email: null },
        after: { email: checkedEmail },
        note: 'Pendaftaran member',
      });
    }
    return customer.member_no || assignMemberNumber(context, customerId, customer.member_since);
  });
}

function assignMemberNumber(
  { database, session }: RequestContext,
  customerId: string,
  memberSince: string | null,
): string {
  const memberNo = newMemberNumber(database);
  const now = nowIso();
  const membership = { member_no: memberNo, member_since: memberSince ?? now.slice(0, 10) };
  updateWhere(database, 'customers', membership, 'id = ?', [customerId]);
  writeAuditLog(database, session.userId, 'UPDATE', 'customers', {
    entityId: customerId,
    before: { memberNo: null },
    after: { memberNo },
    note: 'Nomor member',
  });
  return memberNo;
}

function newMemberNumber(database: AppDatabase): string {
  const { prefix } = memberSettings(database);
  for (let attempt = 0; attempt < 50; attempt++) {
    const memberNo = prefix + randomDigits();
    // Who was deleted or merged still has a card with that number.
    if (!database.selectOne('SELECT 1 FROM customers WHERE upper(member_no) = ?', [memberNo])) return memberNo;
  }
  throw invalidError('Gagal membuat nomor member unik, coba lagi');
}

/** Eight of them, each number as likely as any other. */
const randomDigits = (): string => String(BigInt(`0x${bytesToHex(randomBytes(16))}`) % 100_000_000n).padStart(8, '0');
