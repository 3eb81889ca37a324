/** How a new owner may have come to know the app. */
export const heardFromAnswers = {
  STRUK: 'Struk atau nota toko lain',
  LACAK: 'Halaman lacak atau tagihan',
  UNDANGAN: 'Undangan',
  TEMAN: 'Teman atau keluarga',
  GOOGLE: 'Google',
  SOSMED: 'Media sosial',
  LAINNYA: 'Lainnya',
} as const;

export type HeardFrom = keyof typeof heardFromAnswers;
