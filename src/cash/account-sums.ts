type ChangedRow = 'OLD' | 'NEW';

const signedAmount = (row: string): string => `iif(${row}.direction = 'IN', ${row}.amount, -${row}.amount)`;

const sumOf = (accountId: string): string =>
  `coalesce((SELECT sum(${signedAmount('t')}) FROM account_transactions t WHERE t.account_id = ${accountId}), 0)`;

const book = (sign: '+' | '-', row: ChangedRow): string =>
  `UPDATE account_sums SET amount = amount ${sign} ${signedAmount(row)} WHERE account_id = ${row}.account_id;`;

/** What has come to each account less what has left it, so that no balance adds up years. Each account has its row. */
export const accountSumsSchema = `
  CREATE TABLE IF NOT EXISTS account_sums (account_id TEXT PRIMARY KEY, amount INTEGER NOT NULL) WITHOUT ROWID;
  CREATE TRIGGER IF NOT EXISTS account_sums_account AFTER INSERT ON cash_accounts BEGIN
    INSERT OR IGNORE INTO account_sums VALUES (NEW.id, ${sumOf('NEW.id')}); END;
  CREATE TRIGGER IF NOT EXISTS account_sums_insert AFTER INSERT ON account_transactions BEGIN ${book('+', 'NEW')} END;
  CREATE TRIGGER IF NOT EXISTS account_sums_update AFTER UPDATE OF account_id, direction, amount ON account_transactions
    BEGIN ${book('-', 'OLD')} ${book('+', 'NEW')} END;
  CREATE TRIGGER IF NOT EXISTS account_sums_delete AFTER DELETE ON account_transactions BEGIN ${book('-', 'OLD')} END;
  INSERT INTO account_sums
    SELECT id, ${sumOf('a.id')} FROM cash_accounts a WHERE id NOT IN (SELECT account_id FROM account_sums);
`;
