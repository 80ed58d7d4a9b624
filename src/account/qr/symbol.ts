/** Draws the codewords and the fixed patterns of a QR code. */
import { toBinaryDigits } from './codewords';

/** The modules of a QR code in rows: 0 is light, 1 is dark. The quiet zone isn't included. */
export type QrMatrix = number[][];
type Place = readonly [row: number, column: number];
/** A matrix in which the data modules are still null. */
type Frame = (number | null)[][];

/** For each version: the rows and columns in which alignment patterns are centred. */
const ALIGN = [[], [6, 18], [6, 22], [6, 26], [6, 30], [6, 34], [6, 22, 38], [6, 24, 42], [6, 26, 46], [6, 28, 50]];
const TIMING = 6;

/** The eight standard masks. Each tells whether a data module is inverted. */
export const QR_MASKS: readonly ((i: number, j: number) => boolean)[] = [
  (i, j) => (i + j) % 2 === 0,
  (i) => i % 2 === 0,
  (_, j) => j % 3 === 0,
  (i, j) => (i + j) % 3 === 0,
  (i, j) => (Math.floor(i / 2) + Math.floor(j / 3)) % 2 === 0,
  (i, j) => ((i * j) % 2) + ((i * j) % 3) === 0,
  (i, j) => (((i * j) % 2) + ((i * j) % 3)) % 2 === 0,
  (i, j) => (((i + j) % 2) + ((i * j) % 3)) % 2 === 0,
];

/** Ignores positions outside the matrix. */
function set(frame: Frame, [row, column]: Place, module: number): void {
  const line = frame[row];
  if (line && column in line) line[column] = module;
}

/** Draws nested squares around a centre. The colours go from the centre outwards. */
function rings(frame: Frame, [row, column]: Place, colours: readonly number[]): void {
  const reach = colours.length - 1;
  for (let i = -reach; i <= reach; i++)
    for (let j = -reach; j <= reach; j++)
      set(frame, [row + i, column + j], colours[Math.max(Math.abs(i), Math.abs(j))] ?? 0);
}

/** Appends the remainder of a BCH code, which allows the reader to correct errors. */
function guarded(value: number, generator: number, width: number): number {
  let rest = value;
  for (let i = 0; i < width; i++) rest = (rest << 1) ^ ((rest >> (width - 1)) * generator);
  return (value << width) | rest;
}

function markFormat(frame: Frame, mask: number): void {
  const n = frame.length;
  const bits = guarded(mask, 0x537, 10) ^ 0x5412;
  for (let i = 0; i < 15; i++) {
    const first: Place = i < 8 ? [i < TIMING ? i : i + 1, 8] : [8, i === 8 ? 7 : 14 - i];
    const second: Place = i < 8 ? [8, n - 1 - i] : [n - 15 + i, 8];
    for (const place of [first, second]) set(frame, place, (bits >> i) & 1);
  }
  set(frame, [n - 8, 8], 1);
}

function markVersion(frame: Frame, version: number): void {
  const bits = guarded(version, 0x1f25, 12);
  for (let i = 0; i < 18; i++) {
    const [a, b] = [Math.floor(i / 3), frame.length - 11 + (i % 3)];
    set(frame, [a, b], (bits >> i) & 1);
    set(frame, [b, a], (bits >> i) & 1);
  }
}

function frameOf(version: number, mask: number): Frame {
  const n = 17 + 4 * version;
  const frame: Frame = Array.from({ length: n }, () => Array.from({ length: n }, () => null));
  for (const corner of [
    [3, 3],
    [3, n - 4],
    [n - 4, 3],
  ] as const)
    rings(frame, corner, [1, 1, 0, 1, 0]);
  const centres = ALIGN[version - 1] ?? [];
  for (const row of centres)
    for (const column of centres) if (frame[row]?.[column] === null) rings(frame, [row, column], [1, 0, 1]);
  for (let i = 8; i < n - 8; i++) {
    set(frame, [TIMING, i], (i + 1) % 2);
    set(frame, [i, TIMING], (i + 1) % 2);
  }
  markFormat(frame, mask);
  if (version >= 7) markVersion(frame, version);
  return frame;
}

/** Lists the positions in the order of the data: columns in pairs from the right, alternately upwards and downwards. */
function* zigzag(n: number): Generator<Place> {
  for (let right = n - 1, up = true; right > 0; right -= 2, up = !up) {
    if (right === TIMING) right--;
    for (let step = 0; step < n; step++) {
      const row = up ? n - 1 - step : step;
      yield [row, right];
      yield [row, right - 1];
    }
  }
}

export function symbol(version: number, codewords: readonly number[], mask: number): QrMatrix {
  const frame = frameOf(version, mask);
  const bits = codewords.map((word) => toBinaryDigits(word, 8)).join('');
  let next = 0;
  for (const [row, column] of zigzag(frame.length)) {
    if (frame[row]?.[column] === null)
      set(frame, [row, column], Number(bits[next++] ?? 0) ^ Number(QR_MASKS[mask]?.(row, column)));
  }
  return frame as QrMatrix;
}
