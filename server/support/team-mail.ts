import type { TicketRequest } from '../../src/core/server-api/support.ts';
import { canSendMail, deliver } from '../mail.ts';
import type { SupportContext } from './tickets.ts';

/** Mails the team what somebody has written. The reporter doesn't wait for it, and the ticket is safe without it. */
export function tellTeam(
  { settings, device }: SupportContext,
  number: string,
  { category, text, reporterName, whatsapp }: Partial<TicketRequest>,
): void {
  const { supportMail, publicUrl } = settings;
  if (supportMail === null || !canSendMail(settings)) return;
  const about = [
    reporterName && `Dari: ${reporterName}`,
    whatsapp && `WhatsApp: ${whatsapp}`,
    device && `Toko: ${device.storeId}`,
    publicUrl && `${publicUrl}/api/support/${number}`,
  ];
  const mail = {
    to: supportMail,
    subject: `${number} ${category}`,
    message: [text, '', ...about.filter(Boolean)].join('\n'),
    fromName: 'Kovani Bengkel',
  };
  deliver(settings, mail).catch(() => console.error(`no mail about ticket ${number}`));
}
