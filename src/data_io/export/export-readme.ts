import { utf8ToBytes } from '@noble/hashes/utils.js';
import { pad2 } from '../../core/formats.ts';
import { appIdentity } from '../../core/identity.ts';
import type { DataSheet } from './data-sheets.ts';

interface ExportContents {
  businessName: string;
  at: Date;
  sheets: readonly (Pick<DataSheet, 'file' | 'title'> & { rows: number })[];
  tables: number;
}

/** What somebody reads first who opens the export, perhaps years later and without this app. */
export function exportReadme({ businessName, at, sheets, tables }: ExportContents): Uint8Array<ArrayBuffer> {
  const day = `${pad2(at.getDate())}/${pad2(at.getMonth() + 1)}/${at.getFullYear()}`;
  const lines = [
    `EKSPOR SEMUA DATA — ${appIdentity.title.toUpperCase()}`,
    '',
    `Usaha        : ${businessName || '-'}`,
    `Dibuat       : ${day} ${pad2(at.getHours())}.${pad2(at.getMinutes())}`,
    `Versi aplikasi: ${appIdentity.version}`,
    '',
    'Data ini milik Anda. File utama berformat Excel (.xlsx); folder lengkap/ berformat CSV (pemisah koma, UTF-8).',
    'Semuanya bisa dibuka dengan Excel, Google Sheets, atau LibreOffice. Uang dalam rupiah (15000 = Rp15.000).',
    'Di file CSV, kolom berakhiran _milli berisi seperseribu satuan (1500 = 1,5 kg).',
    'Waktu memakai format ISO (2026-10-21T09:30:00.000Z = jam UTC; tambahkan 7 jam untuk WIB).',
    '',
    'FILE UTAMA (Excel, mudah dibaca)',
    ...sheets.map(({ file, title, rows }) => `- ${file.padEnd(24)} ${title} (${rows} baris)`),
    '',
    `FOLDER lengkap/ (${tables} tabel)`,
    'Salinan setiap tabel database apa adanya, dengan nama kolom asli. Pakai folder ini bila Anda pindah aplikasi',
    'atau butuh data yang tidak ada di file utama.',
    '',
    'Tidak termasuk: PIN, kunci perangkat, dan kata sandi integrasi,',
    'serta foto (nota pengeluaran, gambar produk).',
    '',
    'Untuk memindahkan data ke HP lain, pakai menu Backup (file .sqlite), bukan file ini.',
    '',
  ];
  return utf8ToBytes(lines.join('\r\n')) as Uint8Array<ArrayBuffer>;
}
