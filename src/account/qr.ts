/** A short text as a QR code, for the authenticator's link: up to 213 bytes. */
import { utf8Encode } from '../foundation/bytes';
import { QZ } from '../foundation/qz';
import { html, type Markup } from '../foundation/text/markup';
import { encodeCodewords } from './qr/codewords';
import { calculateMaskPenalty } from './qr/penalty';
import { QR_MASKS, type QrMatrix, symbol } from './qr/symbol';

const QUIET_ZONE = 4;

function matrix(text: string): QrMatrix {
  // Fails for half of a surrogate pair, which the encoder would replace without a word.
  encodeURIComponent(text);
  const { version, words } = encodeCodewords(utf8Encode(String(text)));
  const symbols = QR_MASKS.map((_, mask) => symbol(version, words, mask));
  const penalties = symbols.map(calculateMaskPenalty);
  return symbols[penalties.indexOf(Math.min(...penalties))] ?? [];
}

/** Black on white in every look: a camera reads it. */
function svg(text: string, { size = 200 } = {}): Markup {
  const rows = matrix(text);
  const side = rows.length + 2 * QUIET_ZONE;
  const squares = rows.flatMap((row, y) =>
    row.map((dark, x) => (dark ? `M${x + QUIET_ZONE} ${y + QUIET_ZONE}h1v1h-1z` : '')),
  );
  return html`<svg xmlns="http://www.w3.org/2000/svg" class="qr" role="img" aria-label="QR" viewBox="0 0 ${side} ${side}" width="${size}" height="${size}" shape-rendering="crispEdges"><rect width="${side}" height="${side}" fill="#fff"/><path d="${squares}" fill="#000"/></svg>`;
}

export const qr = { matrix, svg };

QZ.qr = qr;
