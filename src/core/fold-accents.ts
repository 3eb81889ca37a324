const special = [...'ÀÁÂÃÄÅàáâãäåÈÉÊËèéêëÌÍÎÏìíîïÒÓÔÕÖòóôõöÙÚÛÜùúûüÑñÇç·‐‑‒–—−×‘’“”…°²³→\u00a0'];
const plain = 'AAAAAAaaaaaaEEEEeeeeIIIIiiiiOOOOOoooooUUUUuuuuNnCc-------x\'\'"".o23> ';
const plainLetters = new Map(special.map((letter, index) => [letter, plain.charCodeAt(index)]));
const questionMark = 63;

/** Also what colours an emoji or joins it to the next. Figures are parts of some, and stay. */
const emoji = /(?![\d#*])[\p{Extended_Pictographic}\p{Emoji_Component}]/gu;

/**
 * The text as the bytes 32 to 126, which every printer knows. Emoji leave their place empty, so that columns stay in line.
 * What else has no place among these bytes becomes "?".
 */
export function foldAccents(text: string): number[] {
  const withoutEmoji = text.replace(emoji, ({ length }) => ' '.repeat(length));
  return Array.from(withoutEmoji, (letter) => {
    const code = plainLetters.get(letter) ?? (letter.codePointAt(0) as number);
    return code < 32 || code > 126 ? questionMark : code;
  });
}
