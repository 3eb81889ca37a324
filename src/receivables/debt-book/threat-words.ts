const threatWords = [
  'bunuh',
  'mampus',
  'hajar',
  'pukul',
  'bakar',
  'santet',
  'penjara',
  'polisi',
  'lapor polisi',
  'viralkan',
  'sebarkan',
  'sebar',
  'permalukan',
  'malu maluin',
  'datangi rumah',
  'datang ke rumah',
  'kasih tahu keluarga',
  'kasih tau keluarga',
  'bilang ke kantor',
  'lapor ke kantor',
  'awas kamu',
  'awas kau',
  'awas lu',
  'tanggung akibat',
  'debt collector',
  'anjing',
  'bangsat',
  'goblok',
  'tolol',
  'babi',
];

/** What a debtor would read as a threat. Only whole words count, whatever stands between them. */
export function findThreatWords(text: string): string[] {
  const words = ` ${text
    .toLowerCase()
    .replace(/[^0-9a-z]+/g, ' ')
    .trim()} `;
  return threatWords.filter((threat) => words.includes(` ${threat} `));
}
