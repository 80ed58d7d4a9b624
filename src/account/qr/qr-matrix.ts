/** Draws the codewords and the fixed patterns of a QR code. */
import { toBinaryDigits } from './codewords';

/** The modules of a QR code in rows: 0 is light, 1 is dark. The quiet zone isn't included. */
export type QrMatrix = number[][];
type ModulePosition = readonly [row: number, column: number];
/** The modules of a QR code while it is drawn. Those that will contain data are still null. */
type PartialMatrix = (number | null)[][];

/** For each version: the rows and columns in which alignment patterns are centred. */
const ALIGNMENT_CENTRES = [
  [],
  [6, 18],
  [6, 22],
  [6, 26],
  [6, 30],
  [6, 34],
  [6, 22, 38],
  [6, 24, 42],
  [6, 26, 46],
  [6, 28, 50],
];
const TIMING_LINE = 6;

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

/** Sets a module of the matrix. Positions outside the matrix are ignored. */
function setModule(frame: PartialMatrix, [row, column]: ModulePosition, module: number): void {
  const line = frame[row];
  if (line && column in line) line[column] = module;
}

/** Draws nested squares around a centre. The colours go from the centre outwards. */
function drawSquareRings(frame: PartialMatrix, [row, column]: ModulePosition, colours: readonly number[]): void {
  const reach = colours.length - 1;
  for (let i = -reach; i <= reach; i++)
    for (let j = -reach; j <= reach; j++)
      setModule(frame, [row + i, column + j], colours[Math.max(Math.abs(i), Math.abs(j))] ?? 0);
}

/** Appends the remainder of a BCH code, which allows the reader to correct errors. */
function appendBchRemainder(value: number, generator: number, width: number): number {
  let rest = value;
  for (let i = 0; i < width; i++) rest = (rest << 1) ^ ((rest >> (width - 1)) * generator);
  return (value << width) | rest;
}

function drawFormatBits(frame: PartialMatrix, mask: number): void {
  const n = frame.length;
  const bits = appendBchRemainder(mask, 0x537, 10) ^ 0x5412;
  for (let i = 0; i < 15; i++) {
    const first: ModulePosition = i < 8 ? [i < TIMING_LINE ? i : i + 1, 8] : [8, i === 8 ? 7 : 14 - i];
    const second: ModulePosition = i < 8 ? [8, n - 1 - i] : [n - 15 + i, 8];
    for (const place of [first, second]) setModule(frame, place, (bits >> i) & 1);
  }
  setModule(frame, [n - 8, 8], 1);
}

function drawVersionBits(frame: PartialMatrix, version: number): void {
  const bits = appendBchRemainder(version, 0x1f25, 12);
  for (let i = 0; i < 18; i++) {
    const [a, b] = [Math.floor(i / 3), frame.length - 11 + (i % 3)];
    setModule(frame, [a, b], (bits >> i) & 1);
    setModule(frame, [b, a], (bits >> i) & 1);
  }
}

function drawFunctionPatterns(version: number, mask: number): PartialMatrix {
  const n = 17 + 4 * version;
  const frame: PartialMatrix = Array.from({ length: n }, () => Array.from({ length: n }, () => null));
  for (const corner of [
    [3, 3],
    [3, n - 4],
    [n - 4, 3],
  ] as const)
    drawSquareRings(frame, corner, [1, 1, 0, 1, 0]);
  const centres = ALIGNMENT_CENTRES[version - 1] ?? [];
  for (const row of centres)
    for (const column of centres) if (frame[row]?.[column] === null) drawSquareRings(frame, [row, column], [1, 0, 1]);
  for (let i = 8; i < n - 8; i++) {
    setModule(frame, [TIMING_LINE, i], (i + 1) % 2);
    setModule(frame, [i, TIMING_LINE], (i + 1) % 2);
  }
  drawFormatBits(frame, mask);
  if (version >= 7) drawVersionBits(frame, version);
  return frame;
}

/** Lists the positions in the order of the data: columns in pairs from the right, alternately upwards and downwards. */
function* listDataPositions(n: number): Generator<ModulePosition> {
  for (let right = n - 1, up = true; right > 0; right -= 2, up = !up) {
    if (right === TIMING_LINE) right--;
    for (let step = 0; step < n; step++) {
      const row = up ? n - 1 - step : step;
      yield [row, right];
      yield [row, right - 1];
    }
  }
}

export function drawQrMatrix(version: number, codewords: readonly number[], mask: number): QrMatrix {
  const frame = drawFunctionPatterns(version, mask);
  const bits = codewords.map((word) => toBinaryDigits(word, 8)).join('');
  let next = 0;
  for (const [row, column] of listDataPositions(frame.length)) {
    if (frame[row]?.[column] === null)
      setModule(frame, [row, column], Number(bits[next++] ?? 0) ^ Number(QR_MASKS[mask]?.(row, column)));
  }
  return frame as QrMatrix;
}
