/**
 * Converts pictures to JPEG files that are small enough to upload. Metadata of the original, such as the location, is
 * removed.
 */

/** A picture that was converted to JPEG. `w` and `h` are its width and height in pixels. */
export interface FittedPicture {
  /** The JPEG file as base64. */
  data: string;
  w: number;
  h: number;
}

/** The JPEG qualities that are tried one after another until the file is small enough. */
const QUALITIES = [0.86, 0.74, 0.62, 0.5];
/** The scales that are tried one after another, each with all qualities, until the file is small enough. */
const SCALES = [1, 0.8, 0.64, 0.512];
const MAX_PHOTO_KB = 280;
const PHOTO_LAST_QUALITY = 0.38;

async function withDecodedPicture<Made>(bytes: Uint8Array, make: (picture: ImageBitmap) => Made): Promise<Made> {
  const picture = await createImageBitmap(new Blob([bytes as Uint8Array<ArrayBuffer>])).catch(() => null);
  if (!picture) throw new Error('image');
  try {
    return make(picture);
  } finally {
    picture.close();
  }
}

/**
 * Draws the centre of the picture, `w` pixels wide and `h` pixels high, at the given scale. By default, this is the
 * whole picture. The background is white because JPEG has no transparency.
 */
function drawOnCanvas(picture: ImageBitmap, scale: number, w = picture.width, h = picture.height): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(w * scale));
  canvas.height = Math.max(1, Math.round(h * scale));
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('image');
  pen.fillStyle = 'white';
  pen.fillRect(0, 0, canvas.width, canvas.height);
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(picture, (picture.width - w) / 2, (picture.height - h) / 2, w, h, 0, 0, canvas.width, canvas.height);
  return canvas;
}

function encodeJpeg(canvas: HTMLCanvasElement, quality: number): string {
  return canvas.toDataURL('image/jpeg', quality).split(',')[1] ?? '';
}

function encodeWithinLimit(limitKb: number, canvas: HTMLCanvasElement): string | null {
  for (const quality of QUALITIES) {
    const data = encodeJpeg(canvas, quality);
    if (data && data.length * 0.75 < limitKb * 1024) return data;
  }
  return null;
}

/**
 * Converts a picture to a JPEG file of less than `limitKb` kilobytes, with at most `maxSide` pixels on each side.
 * Throws an error with the message "image" if the file isn't a picture or can't be made small enough.
 */
export function convertToFittingJpeg(bytes: Uint8Array, maxSide = 1600, limitKb = 850): Promise<FittedPicture> {
  return withDecodedPicture(bytes, (picture) => {
    const fittingScale = Math.min(1, maxSide / Math.max(picture.width, picture.height));
    for (const shrink of SCALES) {
      const canvas = drawOnCanvas(picture, fittingScale * shrink);
      const data = encodeWithinLimit(limitKb, canvas);
      if (data) return { data, w: canvas.width, h: canvas.height };
    }
    throw new Error('image');
  });
}

/**
 * Cuts out the centre square of a picture and returns it as a JPEG file in base64. If the file is still too large at
 * the usual qualities, a lower quality is used, and the size isn't checked again.
 */
export function cropToSquareJpeg(bytes: Uint8Array, maxSide = 512): Promise<string> {
  return withDecodedPicture(bytes, (picture) => {
    const edge = Math.min(picture.width, picture.height);
    const canvas = drawOnCanvas(picture, Math.min(1, maxSide / edge), edge, edge);
    return encodeWithinLimit(MAX_PHOTO_KB, canvas) ?? encodeJpeg(canvas, PHOTO_LAST_QUALITY);
  });
}
