/** GET /api/v1/devices/whatsapp, and the answer to a change of these settings. */
export interface WhatsAppAnswer {
  /** False when this server can't send for anybody. */
  serverReady: boolean;
  enabled: boolean;
  /** Whether all is there that sending needs. */
  available: boolean;
  mode: 'text' | 'template';
  phoneNumberId: string;
  templateName: string;
  templateLang: string;
  tokenSet: boolean;
  tokenHint: string;
  tokenUnreadable: boolean;
}

/** POST /api/v1/devices/whatsapp */
export interface WhatsAppRequest {
  enabled: boolean;
  mode: 'text' | 'template';
  phoneNumberId: string;
  /** Null keeps the stored one. */
  accessToken: string | null;
  templateName: string;
  templateLang: string;
}

/** POST /api/v1/devices/whatsapp/send: at most 20. Refused with WHATSAPP_DISABLED. */
export interface SendMessagesRequest {
  messages: { id: string; to: string; body: string }[];
}

export interface SendMessagesAnswer {
  results: { id: string; status: 'SENT' | 'RETRY' | 'FAILED'; error?: string }[];
}

/** GET /api/v1/devices/email: whether mails of this store can go out. */
export interface MailStatusAnswer {
  enabled: boolean;
  /** What keeps them from it, for the owner. */
  missing: string | null;
}

/**
 * POST /api/v1/devices/email. Refused with EMAIL_DISABLED and EMAIL_FAILED, and with EMAIL_TOO_EARLY until the store's data
 * have been on the server for a day.
 */
export interface MailRequest {
  to: string;
  subject: string;
  message: string;
  /** Nobody answers a report: the server passes it over. */
  replyTo: string | null;
  fromName: string;
  /** Whose report it is, such as "2026-01-05": nobody gets a second one of that day. Samples leave it out. */
  day?: string;
}
