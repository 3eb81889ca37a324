/**
 * Reads XML from front to back and never looks at a letter twice: a broken or hostile file costs no more time than a good
 * one. It knows as much of XML as spreadsheets use.
 */
export interface XmlTag {
  /** Without the prefix of its namespace: "row" for `<x:row r="1">`. */
  name: string;
  kind: 'start' | 'end' | 'empty';
  /** Where the tag begins and ends. */
  start: number;
  end: number;
}

export function* xmlTags(xml: string): Generator<XmlTag, void> {
  let end = 0;
  for (;;) {
    const start = xml.indexOf('<', end);
    const close = start === -1 ? -1 : xml.indexOf('>', start);
    if (close === -1) return;
    end = close + 1;
    const isEnd = xml[start + 1] === '/';
    const kind = isEnd ? 'end' : xml[close - 1] === '/' ? 'empty' : 'start';
    yield { name: nameAt(xml, start + (isEnd ? 2 : 1)), kind, start, end };
  }
}

function nameAt(xml: string, from: number): string {
  let start = from;
  let place = from;
  for (; !endsName(xml.charCodeAt(place)); place += 1) if (xml[place] === ':') start = place + 1;
  return xml.slice(start, place);
}

/** A blank, "/" or ">"; no number is above or below another when the text is over. */
const endsName = (letter: number): boolean => !(letter > 32) || letter === 47 || letter === 62;

/** The attributes of a tag, without the prefixes of their names but for "r:id", which would be mistaken for "id". */
export function parseXmlAttributes(xml: string, { start, end }: XmlTag): Map<string, string> {
  const attributes = new Map<string, string>();
  // What stands between quotes is a value, and what precedes it ends with its name and "=".
  const pieces = xml.slice(start, end).split('"');
  for (let index = 1; index < pieces.length; index += 2) {
    const name = (pieces[index - 1] as string).split(/[\s=]+/).at(-2) ?? '';
    const key = name.startsWith('r:') ? name : name.slice(name.indexOf(':') + 1);
    attributes.set(key, decodeXmlEntities(pieces[index] as string));
  }
  return attributes;
}

const namedEntities: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

const decodeXmlEntities = (text: string): string =>
  text.includes('&')
    ? text.replace(/&(?:#x([0-9a-f]{1,6})|#(\d{1,7})|(amp|lt|gt|quot|apos));/gi, (whole, hex, decimal, name) => {
        if (name) return namedEntities[name] ?? whole;
        const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
        return code <= 0x10ffff ? String.fromCodePoint(code) : whole;
      })
    : text;

/** Workbooks write what XML has no letter for as "_x000D_": a line break. */
export const decodeCellText = (text: string): string => {
  const decoded = decodeXmlEntities(text);
  return decoded.includes('_x')
    ? decoded.replace(/_x([0-9a-f]{4})_/gi, (_, hex) => String.fromCharCode(Number.parseInt(hex, 16)))
    : decoded;
};

/** The text of a cell or of a shared one: all of its runs, without the signs that only say how they are read aloud. */
export class RichText {
  private text = '';
  private runStart: number | null = null;
  private isPhonetic = false;

  see(xml: string, { name, kind, start, end }: XmlTag): void {
    if (name === 'rPh') this.isPhonetic = kind === 'start';
    if (name !== 't') return;
    if (kind === 'start' && !this.isPhonetic) this.runStart = end;
    if (kind !== 'end' || this.runStart === null) return;
    this.text += decodeCellText(xml.slice(this.runStart, start));
    this.runStart = null;
  }

  /** What was gathered; the next text begins afresh. */
  take(): string {
    const { text } = this;
    this.text = '';
    this.runStart = null;
    this.isPhonetic = false;
    return text;
  }
}
