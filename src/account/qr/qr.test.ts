import jsQR from 'jsqr';
import QRCode, { type QRCodeMaskPattern } from 'qrcode';
import { expect, test } from 'vitest';
import { utf8Encode } from '../../foundation/bytes';
import { qr } from '../qr';
import { encodeQrCodewords } from './codewords';
import { calculateMaskPenalty } from './penalty';
import { QR_MASKS, drawQrMatrix } from './qr-matrix';

/** The maximum number of bytes in QR codes of versions 1 to 10, with error correction level M. */
const CAPACITIES = [14, 26, 42, 62, 84, 106, 122, 152, 180, 213];
const LINK = 'otpauth://totp/Jovimar:ida%40mail.example?secret=JBSWY3DPEHPK3PXP&issuer=Jovimar';
const ofLength = (length: number): string => LINK.repeat(3).slice(0, length);
const TEXTS = [
  'Дневник 📈',
  ...CAPACITIES.flatMap((most) => [most, most + 1])
    .slice(0, -1)
    .map(ofLength),
];

/** Returns the text that a QR code reader finds in the SVG, after its modules were drawn as pixels. */
function scanned(svg: string): string | undefined {
  const zoom = 3;
  const side = Number(/viewBox="0 0 (\d+)/.exec(svg)?.[1]) * zoom;
  const pixels = new Uint8ClampedArray(side * side * 4).fill(255);
  for (const [, x, y] of svg.matchAll(/M(\d+) (\d+)h1v1h-1z/g)) {
    for (let line = 0; line < zoom; line++) {
      const at = ((Number(y) * zoom + line) * side + Number(x) * zoom) * 4;
      pixels.fill(0, at, at + zoom * 4);
    }
  }
  return jsQR(pixels, side, side)?.data;
}

test('a QR code reader decodes every text from the SVG', () => {
  for (const text of ['', ...TEXTS]) expect(scanned(String(qr.svg(text)))).toBe(text);
});

test('every version with every mask matches the result of another encoder', () => {
  for (const data of TEXTS.map(utf8Encode)) {
    const { version, words } = encodeQrCodewords(data);
    for (const mask of QR_MASKS.keys()) {
      const theirs = QRCode.create([{ data, mode: 'byte' }], {
        errorCorrectionLevel: 'M',
        maskPattern: mask as QRCodeMaskPattern,
      });
      expect(drawQrMatrix(version, words, mask).flat().join('')).toBe(theirs.modules.data.join(''));
    }
  }
});

const square = (line: string) => [...line].map(() => [...line].map(Number));

test('the mask penalty counts runs, blocks, patterns like finders, and the share of dark modules', () => {
  expect(calculateMaskPenalty(square('11111'))).toBe(10 * 3 + 16 * 3 + 100);
  // All 11 rows are the same, so each column is one long run. In each row, five pairs of equal neighbours form blocks
  // with the row below, and one sequence looks like a finder pattern. With 5 of 11 modules dark, the share of dark
  // modules adds nothing.
  expect(calculateMaskPenalty(square('10111010000'))).toBe(11 * 9 + 5 * 10 * 3 + 11 * 40);
});

test('a text that is too long or invalid Unicode is refused', () => {
  expect(() => qr.matrix(ofLength(214))).toThrow('QR: the text is too long');
  expect(() => qr.matrix('\ud800')).toThrow(URIError);
});
