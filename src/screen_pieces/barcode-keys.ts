const wherePeopleType = { longestGap: 60, shortestCode: 6 };

/**
 * What tells a scanner from a person: the milliseconds from key to key, and how many characters a code has. Where no field
 * takes what is typed there is no person at the keys; in one, a "000" key and a quick Enter are a person's.
 */
const rules = {
  inField: wherePeopleType,
  inText: wherePeopleType,
  elsewhere: { longestGap: 500, shortestCode: 3 },
} as const;

/** A scanner may falter, but in so few milliseconds no hand gets to it from the keys. */
const fromKeysToScanner = 200;

/** Within so many milliseconds some scanners end a code with another Enter, and no person presses one. */
const secondEndGap = 500;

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
  /** What came just before that, and so from the same hand or scanner. */
  private begun = '';
  private lastKeyAt = Number.NEGATIVE_INFINITY;
  private endedAt = Number.NEGATIVE_INFINITY;

  /** `key` is the name that browsers give it: the character itself, if it has one. Texts take whatever is typed. */
  press(key: string, at: number, place: keyof typeof rules): KeyAnswer {
    const { longestGap, shortestCode } = rules[place];
    const gap = at - this.lastKeyAt;
    this.lastKeyAt = at;
    if (gap > longestGap) {
      this.begun = gap < fromKeysToScanner ? this.begun + this.typed : '';
      this.typed = '';
    }
    if (key === 'Enter' || key === 'Tab') {
      const code = this.typed.trim();
      const whole = (this.begun + this.typed).trim();
      this.typed = '';
      this.begun = '';
      if (place === 'inText') {
        if (key === 'Enter') this.endedAt = at;
        return code.length < shortestCode ? passedOn : { ...passedOn, code: whole };
      }
      if (key === 'Enter' && code === '' && at - this.endedAt <= secondEndGap) return { ...passedOn, taken: true };
      if (code.length < shortestCode) return passedOn;
      this.endedAt = at;
      return { taken: true, begins: false, code };
    }
    // No code begins with a blank: alone, the space bar works the button in focus.
    if (key.length !== 1 || (key === ' ' && this.typed === '')) return passedOn;
    const begins = this.typed === '';
    this.typed += key;
    return { taken: place !== 'inText', begins, code: null };
  }
}
