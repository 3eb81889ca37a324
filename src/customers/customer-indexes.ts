import { type TextIndex, textIndexSchema } from '../core/database/text-index.ts';
import { isPhoneInPiecesSql, localPhoneSql, plainPhoneSql } from '../core/phone.ts';

/** What a customer is searched for by. */
export const customerTexts: TextIndex = {
  name: 'customer_texts',
  table: 'customers',
  texts: `SELECT rowid AS row, concat_ws(' ', name, code, phone, ${plainPhoneSql}) AS words FROM customers`,
  sources: { customers: { columns: ['name', 'code', 'phone'], rows: 'NEW.rowid' } },
};

/** Earlier versions kept all blanks between two words, and screens show one. */
export const isNameInPiecesSql = "name GLOB '*  *'";

const listed = 'WHERE deleted_at IS NULL AND merged_into IS NULL';

/** Let a store with 50,000 customers search and save them without a pause. */
export const customerIndexes = `
  CREATE INDEX IF NOT EXISTS customers_search_idx ON customers (name COLLATE NOCASE, phone, code, member_no, ${plainPhoneSql}, flags_json, id) ${listed};
  CREATE INDEX IF NOT EXISTS customers_newest_idx ON customers (created_at) ${listed};
  CREATE INDEX IF NOT EXISTS customers_local_phone_idx ON customers (${localPhoneSql}) ${listed} AND phone IS NOT NULL;
  CREATE INDEX IF NOT EXISTS customers_phone_in_pieces_idx ON customers (phone) ${listed} AND ${isPhoneInPiecesSql};
  CREATE INDEX IF NOT EXISTS customers_name_in_pieces_idx ON customers (name) ${listed} AND ${isNameInPiecesSql};
  CREATE INDEX IF NOT EXISTS customers_updated_idx ON customers (updated_at);
  CREATE INDEX IF NOT EXISTS customers_merged_into_idx ON customers (merged_into) WHERE merged_into IS NOT NULL;
  CREATE INDEX IF NOT EXISTS customers_erased_idx ON customers (id) WHERE erased_at IS NOT NULL;
  CREATE INDEX IF NOT EXISTS customers_any_case_member_idx ON customers (upper(member_no));
  CREATE INDEX IF NOT EXISTS customer_credits_topup_idx ON customer_credits (ref_id) WHERE ref_type = 'customer_credit';
  ${textIndexSchema(customerTexts)}
`;
