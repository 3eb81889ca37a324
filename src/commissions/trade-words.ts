/** What a workshop calls one piece of work, a category and a service. */
export const tradeWords = { unit: 'kendaraan', group: 'kelompok paket', item: 'paket' } as const;
