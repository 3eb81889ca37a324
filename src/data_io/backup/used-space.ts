import type { AppDatabase } from '../../core/database/database.ts';
import type { Steps } from '../../core/long-work.ts';

/** A page of a table or an index: it says itself where it has room. */
const treePage = -1;

/**
 * SQLite leaves what was deleted where it stood, and a secret may be among it: a backup must not take it along. For each
 * page of a copy, the first being 1, this tells up to which byte it is in use.
 */
export function* findUsedSpace(copy: AppDatabase): Steps<Int32Array> {
  const { pages, size } = copy.selectOne(
    'SELECT page_count AS pages, page_size AS size FROM pragma_page_count, pragma_page_size',
  ) as { pages: number; size: number };
  const used = new Int32Array(pages + 1).fill(size);
  const trees = copy.selectAll<{ name: string }>(
    "SELECT 'sqlite_schema' AS name UNION ALL SELECT name FROM sqlite_schema WHERE rootpage > 0",
  );
  for (const [done, { name }] of trees.entries()) {
    const found = copy.selectAll<{ page: number; type: string; unused: number }>(
      'SELECT pageno AS page, pagetype AS type, unused FROM dbstat WHERE name = ?',
      [name],
    );
    for (const { page, type, unused } of found) used[page] = type === 'overflow' ? size - unused : treePage;
    yield { done, total: trees.length, text: 'Menyimpan backup' };
  }
  // Pages that are free stand in lists, on pages that are free themselves.
  for (let page = viewOf(readPage(copy, 1)).getUint32(32); page > 0; ) {
    const list = viewOf(readPage(copy, page));
    const count = list.getUint32(4);
    used[page] = 8 + 4 * count;
    for (let index = 0; index < count; index++) used[list.getUint32(8 + 4 * index)] = 0;
    page = list.getUint32(0);
    yield { done: trees.length, total: trees.length, text: 'Menyimpan backup' };
  }
  return used;
}

/** A page of the copy with nothing in it but what is in use. */
export function readUsedSpace(copy: AppDatabase, number: number, used: Int32Array): Uint8Array<ArrayBuffer> {
  const page = readPage(copy, number);
  const end = used[number] as number;
  if (end === treePage) wipeTreePage(page, number === 1 ? 100 : 0);
  else page.fill(0, end);
  return page;
}

/** The cells fill the page from its end; between them lie gaps, each with the place of the next one and its own size. */
function wipeTreePage(page: Uint8Array<ArrayBuffer>, header: number): void {
  const view = viewOf(page);
  const isLeaf = view.getUint8(header) > 5;
  const placesEnd = header + (isLeaf ? 8 : 12) + 2 * view.getUint16(header + 3);
  page.fill(0, placesEnd, view.getUint16(header + 5) || 65_536);
  for (let gap = view.getUint16(header + 1); gap > 0; gap = view.getUint16(gap)) {
    page.fill(0, gap + 4, gap + view.getUint16(gap + 2));
  }
}

function readPage(copy: AppDatabase, number: number): Uint8Array<ArrayBuffer> {
  const row = copy.selectOne<{ data: Uint8Array<ArrayBuffer> }>('SELECT data FROM sqlite_dbpage WHERE pgno = ?', [
    number,
  ]);
  if (!row) throw new Error(`page ${number} of the copy is missing`);
  return row.data;
}

const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array<ArrayBuffer>) =>
  new DataView(buffer, byteOffset, byteLength);
