/** Creates QR codes for texts of up to 213 bytes, such as the link for an authenticator app. */
import { utf8Encode } from '../foundation/bytes';
import { QZ } from '../foundation/qz';
import { html, type Markup } from '../foundation/text/markup';
import { encodeQrCodewords } from './qr/codewords';
import { calculateMaskPenalty } from './qr/penalty';
import { QR_MASKS, type QrMatrix, drawQrMatrix } from './qr/qr-matrix';

const QUIET_ZONE = 4;

/** Returns the modules of the QR code in rows, without the quiet zone. Throws if the text is too long. */
function matrix(text: string): QrMatrix {
  // Throws for an invalid text (half of a surrogate pair), which would otherwise be encoded wrongly.
  encodeURIComponent(text);
  const { version, words } = encodeQrCodewords(utf8Encode(String(text)));
  const symbols = QR_MASKS.map((_, mask) => drawQrMatrix(version, words, mask));
  const penalties = symbols.map(calculateMaskPenalty);
  return symbols[penalties.indexOf(Math.min(...penalties))] ?? [];
}

/** Returns the QR code as an SVG image. It is black on white in every theme, so that cameras can read it. */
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
