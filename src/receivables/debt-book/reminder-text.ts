import { formatRupiah } from '../../core/formats.ts';
import { debtBookConfig } from './debt-book-config.ts';
import { dayMonthText } from './debt-times.ts';
import type { OpenDebt } from './open-debts.ts';
import { findThreatWords } from './threat-words.ts';

export interface DebtReminder {
  bookName: string;
  /** "USAHA" for a business; everybody else writes as to a friend. */
  mode: string;
  /** Signs personal reminders in place of the book. */
  ownerName: string | null;
  contactName: string;
  /** The code of the contact's own page, if there is one. */
  trackCode: string | null;
  debts: readonly Pick<OpenDebt, 'at' | 'note'>[];
  theyOwe: number;
  /** The store's own words, with places for what they should tell. */
  template: string | null;
  hasFooter: boolean;
}

export interface DebtReminderText {
  text: string;
  /** What the store's own words have that a debtor would read as a threat. */
  threatWords: string[];
}

/** What a debtor gets to read. */
export function composeDebtReminder(reminder: DebtReminder): DebtReminderText {
  const { template, hasFooter } = reminder;
  const lines = template ? filledTemplate(template, reminder) : usualLines(reminder);
  if (hasFooter) lines.push('', debtBookConfig.madeWith);
  return { text: lines.join('\n'), threatWords: findThreatWords(template ?? '') };
}

/** Where the details are always stands in the second line. */
function filledTemplate(template: string, reminder: DebtReminder): string[] {
  const { contactName, theyOwe, bookName, debts } = reminder;
  const notes = debtNotesSummary(debts);
  const asked = notes === null ? template.replaceAll(' ({keterangan})', '').replaceAll('({keterangan})', '') : template;
  const [first = '', ...others] = asked
    .replaceAll('{nama}', () => contactName)
    .replaceAll('{sisa}', () => formatRupiah(theyOwe))
    .replaceAll('{keterangan}', () => notes ?? '')
    .replaceAll('{buku}', () => bookName)
    .split('\n')
    .map((line) => line.trimEnd());
  return [first, detailLine(reminder), ...others];
}

function usualLines(reminder: DebtReminder): string[] {
  const { mode, ownerName, bookName, contactName, theyOwe, debts } = reminder;
  const notes = debtNotesSummary(debts);
  const rest = `${formatRupiah(theyOwe)}${notes === null ? '' : ` (${notes})`}.`;
  return mode === 'USAHA'
    ? [
        `Halo ${contactName}, ini pengingat dari ${bookName}.`,
        `Sisa utang ${rest}`,
        detailLine(reminder),
        'Abaikan bila sudah bayar. Terima kasih.',
      ]
    : [
        `Halo ${contactName}, ini ${ownerName || bookName}. Sekadar mengingatkan sisa ${rest}`,
        detailLine(reminder),
        'Makasih ya.',
      ];
}

function detailLine({ mode, bookName, trackCode }: DebtReminder): string {
  const isBusiness = mode === 'USAHA';
  if (!trackCode) return `Rincian bisa ditanyakan langsung ke ${isBusiness ? bookName : 'saya'}.`;
  return `${isBusiness ? 'Rincian dan cara bayar' : 'Rincian'}: ${debtBookConfig.linkHost}${trackCode}`;
}

/** "beli beras, 5 Jan" for one debt, "3 catatan, terakhir 5 Jan" for several; null for none. */
function debtNotesSummary(debts: DebtReminder['debts']): string | null {
  const latest = debts
    .map(({ at }) => at)
    .sort()
    .at(-1);
  if (latest === undefined) return null;
  if (debts.length > 1) return `${debts.length} catatan, terakhir ${dayMonthText(latest)}`;
  const note = debts[0]?.note;
  return [note && lowerFirstLetter(note), dayMonthText(latest)].filter(Boolean).join(', ');
}

/** "Beli beras" goes on within a sentence as "beli beras"; "BBM 20 liter" and "A" stay as they are. */
const lowerFirstLetter = (text: string): string =>
  /^\p{Lu}[^\p{Lu} ]+(?: |$)/u.test(text) ? text.charAt(0).toLowerCase() + text.slice(1) : text;
