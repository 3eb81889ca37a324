import * as v from 'valibot';
import { writeAuditLog } from '../core/audit.ts';
import { invitePage } from '../core/config/maker-pages.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { AppError } from '../core/errors.ts';
import { openObject } from '../core/json.ts';
import type { RequestContext } from '../core/request-context.ts';
import { readSetting, writeSetting } from '../core/settings.ts';
import { inviteSentence, onlyOwnerChangesInvite } from './invite-texts.ts';
import { emptyReceiptLine, type ReceiptLine, receiptLayout } from './receipt-lines.ts';

const settingKey = 'invite';
const inviteShape = openObject({ show: v.fallback(v.boolean(), true) });

export const isInviteFooterShown = (database: AppDatabase): boolean =>
  readSetting(database, settingKey, inviteShape).show;

export function setInviteFooterShown({ database, session }: RequestContext, show: boolean): void {
  if (session.systemRole !== 'OWNER') throw new AppError('FORBIDDEN', onlyOwnerChangesInvite);
  runInTransaction(database, () => {
    const stored = readSetting(database, settingKey, inviteShape);
    writeSetting(database, settingKey, { ...stored, show });
    writeAuditLog(database, session.userId, 'INVITE_SETTING', 'settings', {
      entityId: settingKey,
      before: { show: stored.show },
      after: { show },
    });
  });
}

/** Ends a customer's paper with the invitation, unless the store has switched it off. */
export function appendInviteFooter(
  { database }: RequestContext,
  lines: readonly ReceiptLine[],
  surface: 'struk' | 'teks',
  columns: number,
): readonly ReceiptLine[] {
  if (!isInviteFooterShown(database)) return lines;
  const { centered } = receiptLayout(columns);
  // A chat makes a link of the whole address; from paper somebody has to type it.
  const address = surface === 'teks' ? invitePage : invitePage.replace('https://', '');
  return [...lines, emptyReceiptLine, ...centered(inviteSentence), ...centered(address)];
}
