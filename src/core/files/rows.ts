import { utf8ToBytes } from '@noble/hashes/utils.js';
import type { FileContent } from '../../platform/share.ts';
import type { Progress, Steps } from '../long-work.ts';

/** Money and counts are numbers, so that a spreadsheet can add them up. Null leaves the cell empty. */
export type Cell = string | number | null;
export type Row = readonly Cell[];

/** A file is long work: it is written some hundred rows at a time. */
export type FileWork<Result = FileContent> = Steps<Result>;

/** What a file tells of itself when it is all that its user waits for. */
export const underWay: Progress = { done: 0, total: 1 };

/** Of a file that is being written. */
export type FilePiece = FileContent[number];

const pieceLength = 65_536;

/** The text of each row between a head and an end, as UTF-8. */
export function* textPieces(
  { head, end = '' }: { head: string; end?: string },
  rows: Iterable<Row>,
  textOf: (row: Row, index: number) => string,
): Generator<FilePiece, void> {
  let text = head;
  let index = 0;
  for (const row of rows) {
    text += textOf(row, index++);
    if (text.length < pieceLength) continue;
    yield utf8ToBytes(text) as FilePiece;
    text = '';
  }
  yield utf8ToBytes(text + end) as FilePiece;
}

export function* wholeFile(pieces: Iterable<FilePiece>): FileWork {
  const written = [];
  for (const piece of pieces) {
    written.push(piece);
    yield underWay;
  }
  return written;
}
