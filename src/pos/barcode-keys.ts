/**
 * In milliseconds from key to key. A scanner types faster than any person, and where no field takes what is typed there is
 * no person at the keys.
 */
const longestGap = { inField: 60, elsewhere: 500 };
const shortestCode = 3;

interface KeyAnswer {
  /** The key belongs to the scanner, and nothing else may react to it. */
  taken: boolean;
  /** With this key a scan may have begun. */
  begins: boolean;
  /** The code that the key ended. */
  code: string | null;
}

const passedOn: KeyAnswer = { taken: false, begins: false, code: null };

/** Tells the keys of a scanner that works as a keyboard from those of a person. */
export class BarcodeKeys {
  private typed = '';
  private lastKeyAt = Number.NEGATIVE_INFINITY;

  /** `key` is the name that browsers give it: the character itself, if it has one. */
  press(key: string, at: number, place: keyof typeof longestGap): KeyAnswer {
    if (at - this.lastKeyAt > longestGap[place]) this.typed = '';
    this.lastKeyAt = at;
    if (key === 'Enter' || key === 'Tab') {
      const code = this.typed.trim();
      this.typed = '';
      return code.length >= shortestCode ? { taken: true, begins: false, code } : passedOn;
    }
    // No code begins with a blank: alone, the space bar works the button in focus.
    if (key.length !== 1 || (key === ' ' && this.typed === '')) return passedOn;
    const begins = this.typed === '';
    this.typed += key;
    return { taken: true, begins, code: null };
  }
}
