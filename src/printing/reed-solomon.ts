/** Powers of 2 in the field of 256 elements in which QR codes count, and the way back. */
const powers = new Uint8Array(255);
const logarithms = new Uint8Array(256);
for (let exponent = 0, value = 1; exponent < 255; exponent++) {
  powers[exponent] = value;
  logarithms[value] = exponent;
  value = value < 128 ? value * 2 : (value * 2) ^ 0x11d;
}

const powerOfTwo = (exponent: number): number => powers[exponent % 255] as number;

function multiply(a: number, b: number): number {
  if (a === 0 || b === 0) return 0;
  return powerOfTwo((logarithms[a] as number) + (logarithms[b] as number));
}

/** The codewords from which a reader restores damaged data. */
export function correctionCodewords(data: readonly number[], count: number): number[] {
  const generator = generatorPolynomial(count);
  let remainder = new Array<number>(count).fill(0);
  for (const codeword of data) {
    const factor = codeword ^ (remainder[0] as number);
    remainder = generator.map((coefficient, index) => multiply(coefficient, factor) ^ (remainder[index + 1] ?? 0));
  }
  return remainder;
}

/** (x - 2^0)(x - 2^1)… from the second highest power down; the highest has the coefficient 1. */
function generatorPolynomial(degree: number): number[] {
  let polynomial = [1];
  for (let root = 0; root < degree; root++) {
    const shifted = [...polynomial, 0];
    polynomial = shifted.map((coefficient, index) =>
      index === 0 ? coefficient : coefficient ^ multiply(polynomial[index - 1] as number, powerOfTwo(root)),
    );
  }
  return polynomial.slice(1);
}
