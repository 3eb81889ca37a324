import type { Row } from '../core/schema/contract.ts';
import { compareText } from '../core/texts.ts';

type Customer = Row<'customers'>;

/**
 * What a person's oldest record takes over from the later ones, which come oldest first: contact data from whoever was
 * edited last, and agreements with the store only where it has none of its own.
 */
export function valuesForSurvivor(survivor: Customer, others: readonly Customer[]): Partial<Customer> {
  const latestFirst = [survivor, ...others].sort(
    (a, b) => compareText(b.updated_at, a.updated_at) || compareText(b.id, a.id),
  );
  const change: Partial<Customer> = {};
  const take = <Column extends keyof Customer>(column: Column, value: Customer[Column] | undefined) => {
    if (value !== undefined && value !== survivor[column]) change[column] = value;
  };

  for (const column of ['name', 'phone', 'email', 'address', 'birth_date', 'notes'] as const) {
    take(column, latestFirst.map((customer) => customer[column]).find(isFilled));
  }
  take('marketing_consent', latestFirst[0]?.marketing_consent);

  for (const column of ['customer_group', 'tier'] as const) {
    if (!isFilled(survivor[column])) take(column, others.map((customer) => customer[column]).find(isFilled));
  }
  if (survivor.credit_limit === 0) {
    take('credit_limit', others.find((customer) => customer.credit_limit > 0)?.credit_limit);
  }
  const member = others.find((customer) => isFilled(customer.member_no));
  if (!isFilled(survivor.member_no) && member) {
    change.member_no = member.member_no;
    change.member_since = survivor.member_since ?? member.member_since;
  }
  return change;
}

const isFilled = (value: string | null): value is string => value !== null && value.trim() !== '';
