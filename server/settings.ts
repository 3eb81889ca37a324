/** What whoever runs the server says of it. What isn't set up the server can't do, and says so. */
export interface ServerSettings {
  /** Where customers reach this server, such as "https://bengkel.example". */
  publicUrl: string | null;
  /** Seals what stores entrust to the server. With another one they have to enter it anew. */
  secretKey: string | null;
  /** "smtps://user:password@host" */
  smtpUrl: string | null;
  mailFrom: string | null;
  /** Who hears of problem reports, and the password with which they are answered at /api/support. */
  supportMail: string | null;
  supportPassword: string | null;
  whatsAppUrl: string;
  /** What a store may keep here, once it is a shop. */
  storeBytes: number;
}

export const readSettings = (environment: Record<string, string | undefined>): ServerSettings => ({
  publicUrl: environment.PUBLIC_URL || null,
  secretKey: environment.SECRET_KEY || null,
  smtpUrl: environment.SMTP_URL || null,
  mailFrom: environment.MAIL_FROM || null,
  supportMail: environment.SUPPORT_MAIL || null,
  supportPassword: environment.SUPPORT_PASSWORD || null,
  whatsAppUrl: environment.WHATSAPP_URL || 'https://graph.facebook.com/v23.0',
  storeBytes: (Number.parseFloat(environment.STORE_GB ?? '') || 16) * 1e9,
});
