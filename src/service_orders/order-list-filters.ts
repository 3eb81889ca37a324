/** The tabs of the list. An order that is late stands under "Belum selesai" too. */
export const orderListFilters = {
  open: 'Belum selesai',
  ready: 'Siap diambil',
  overdue: 'Terlambat',
  done: 'Selesai',
  all: 'Semua',
} as const;

export type OrderListFilter = keyof typeof orderListFilters;
