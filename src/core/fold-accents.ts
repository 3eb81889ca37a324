const special = [...'ÀÁÂÃÄÅàáâãäåÈÉÊËèéêëÌÍÎÏìíîïÒÓÔÕÖòóôõöÙÚÛÜùúûüÑñÇç·‐‑‒–—−×‘’“”…°²³\u00a0'];
const plain = 'AAAAAAaaaaaaEEEEeeeeIIIIiiiiOOOOOoooooUUUUuuuuNnCc-------x\'\'"".o23 ';
const plainLetters = new Map(special.map((letter, index) => [letter, plain.charCodeAt(index)]));
const questionMark = 63;

/** The text as the bytes 32 to 126, which every printer knows. What has no place among them becomes "?". */
export function foldAccents(text: string): number[] {
  return Array.from(text, (letter) => {
    const code = plainLetters.get(letter) ?? (letter.codePointAt(0) as number);
    return code < 32 || code > 126 ? questionMark : code;
  });
}
