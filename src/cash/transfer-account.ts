/** A bank account to which customers transfer. */
export interface TransferAccount {
  bank: string;
  number: string;
  holder: string;
}

/** "BCA · 1234567890 · a.n. Ani" */
export const transferAccountText = ({ bank, number, holder }: TransferAccount): string =>
  `${bank} · ${number}${holder && ` · a.n. ${holder}`}`;
