/** The one customer that stands for everybody who gave no name. Every device knows it by this id. */
export const walkInCustomer = { id: 'customer-walk-in', name: 'Pelanggan umum' } as const;

export const isWalkInCustomer = (customerId: string): boolean => customerId === walkInCustomer.id;

/** Who has points, a tier and a member's prices: the customer of a sale, if that is somebody. */
export const memberIdOf = (customerId: string | null | undefined): string | null =>
  customerId && !isWalkInCustomer(customerId) ? customerId : null;
