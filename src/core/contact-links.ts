/** Opens a chat with whoever has the number; the text stands there ready to be sent. */
export const whatsAppLink = (phone: string, text: string): string =>
  `https://wa.me/${phone.replace(/\D/g, '').replace(/^0/, '62')}?text=${encodeURIComponent(text)}`;

export const telephoneLink = (phone: string): string => `tel:${phone.replace(/[^\d+]/g, '')}`;
