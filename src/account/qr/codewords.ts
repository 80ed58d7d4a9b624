/** Encodes bytes as the codewords of a QR code: byte mode, error correction level M, versions 1 to 10. */

/**
 * The error correction blocks of the QR code versions 1 to 10 at level M, one row for each version. A row has the
 * number of check codewords per block, the number of shorter blocks, the number of data codewords in each of them, and
 * the last two numbers again for the longer blocks.
 */
const BLOCKS_BY_VERSION = [
  [10, 1, 16, 0, 0],
  [16, 1, 28, 0, 0],
  [26, 1, 44, 0, 0],
  [18, 2, 32, 0, 0],
  [24, 2, 43, 0, 0],
  [16, 4, 27, 0, 0],
  [18, 4, 31, 0, 0],
  [22, 2, 38, 2, 39],
  [22, 3, 36, 2, 37],
  [26, 4, 43, 1, 44],
] as const;
const BYTE_MODE = '0100';
const PADDING_CODEWORDS = [0xec, 0x11];

export function toBinaryDigits(value: number, digitCount: number): string {
  return value.toString(2).padStart(digitCount, '0');
}

/** Multiplies in the finite field GF(256) with the polynomial x⁸ + x⁴ + x³ + x² + 1. */
function multiplyInField(a: number, b: number): number {
  let product = 0;
  for (let bit = 7; bit >= 0; bit--) product = (product << 1) ^ ((product >> 7) * 0x11d) ^ (((b >> bit) & 1) * a);
  return product;
}

/**
 * The generator polynomial (x − α⁰)(x − α¹)… of the Reed-Solomon code, from the highest power down. The first
 * coefficient is always 1 and left out.
 */
function buildGeneratorPolynomial(degree: number): number[] {
  let product = [1];
  for (let i = 0, root = 1; i < degree; i++, root = multiplyInField(root, 2)) {
    const lower = product;
    product = [...lower, 0].map((term, at) => term ^ multiplyInField(lower[at - 1] ?? 0, root));
  }
  return product.slice(1);
}

function computeCheckCodewords(block: readonly number[], divisor: readonly number[]): number[] {
  return block.reduce<number[]>(
    (rest, word) => divisor.map((term, at) => (rest[at + 1] ?? 0) ^ multiplyInField(term, word ^ (rest[0] ?? 0))),
    [],
  );
}

/**
 * Returns the first codeword of every block, then the second of every block, and so on. The last block must be the
 * longest.
 */
function interleaveBlocks(blocks: readonly number[][]): number[] {
  return (blocks.at(-1) ?? []).flatMap((_, at) => blocks.flatMap((block) => block[at] ?? []));
}

/** Encodes the bytes as the data codewords of a version. Returns null if the bytes don't fit into this version. */
function encodeDataCodewords(bytes: Uint8Array, version: number, capacity: number): number[] | null {
  const bits =
    BYTE_MODE +
    toBinaryDigits(bytes.length, version < 10 ? 8 : 16) +
    Array.from(bytes, (byte) => toBinaryDigits(byte, 8)).join('');
  if (bits.length > capacity * 8) return null;
  // The mode, the length and the bytes leave exactly four bits of the last codeword, which the terminator 0000 fills.
  const words = (`${bits}0000`.match(/.{8}/g) ?? []).map((word) => parseInt(word, 2));
  return Array.from({ length: capacity }, (_, at) => words[at] ?? PADDING_CODEWORDS[(at - words.length) % 2] ?? 0);
}

/**
 * Encodes bytes in the smallest version that has room for them, and throws if none has. The codewords are in the order
 * in which they are drawn.
 */
export function encodeQrCodewords(bytes: Uint8Array): { version: number; words: number[] } {
  for (const [i, [checks, short, shortSize, long, longSize]] of BLOCKS_BY_VERSION.entries()) {
    const data = encodeDataCodewords(bytes, i + 1, short * shortSize + long * longSize);
    if (!data) continue;
    const blocks = Array.from({ length: short + long }, (_, at) => data.splice(0, at < short ? shortSize : longSize));
    const divisor = buildGeneratorPolynomial(checks);
    return {
      version: i + 1,
      words: [
        ...interleaveBlocks(blocks),
        ...interleaveBlocks(blocks.map((block) => computeCheckCodewords(block, divisor))),
      ],
    };
  }
  throw new Error('QR: the text is too long');
}
