const paymentTypeLabels: Readonly<Record<string, string>> = {
  CASH: 'Lunas',
  CREDIT: 'Utang (tempo)',
  INVOICE: 'Tunggu faktur',
};

/** How a delivery is paid. What another version of the app wrote is shown as it is. */
export const paymentTypeLabel = (type: string): string => paymentTypeLabels[type] ?? type;

const accountTypeLabels: Readonly<Record<string, string>> = {
  CASH_DRAWER: 'Laci kasir',
  CASH: 'Kas',
  BANK: 'Bank',
  EWALLET: 'Dompet digital',
};

/** "BCA (Bank)" */
export const accountLabel = ({ name, type }: { name: string; type: string }): string =>
  `${name} (${accountTypeLabels[type] ?? type})`;
