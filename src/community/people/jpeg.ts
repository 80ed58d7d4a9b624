/** Any picture as a JPEG that is small enough to send. */

export interface FittedPicture {
  /** Base64. */
  data: string;
  w: number;
  h: number;
}

/** The quality goes down first, then the size. */
const QUALITIES = [0.86, 0.74, 0.62, 0.5];
const SHRINKS = [1, 0.8, 0.64, 0.512];

/** On white: a JPEG has no transparency. */
function drawn(picture: ImageBitmap, scale: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(picture.width * scale));
  canvas.height = Math.max(1, Math.round(picture.height * scale));
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('image');
  pen.fillStyle = 'white';
  pen.fillRect(0, 0, canvas.width, canvas.height);
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return canvas;
}

/** Never enlarges. Fails with "image" for what is no picture, or can't be made that small. */
export async function fitJpeg(bytes: Uint8Array, side = 1600, limitKb = 850): Promise<FittedPicture> {
  const picture = await createImageBitmap(new Blob([bytes as Uint8Array<ArrayBuffer>])).catch(() => null);
  if (!picture) throw new Error('image');
  try {
    const fitting = Math.min(1, side / Math.max(picture.width, picture.height));
    for (const shrink of SHRINKS) {
      const canvas = drawn(picture, fitting * shrink);
      for (const quality of QUALITIES) {
        const [, data] = canvas.toDataURL('image/jpeg', quality).split(',');
        if (data && data.length * 0.75 < limitKb * 1024) return { data, w: canvas.width, h: canvas.height };
      }
    }
    throw new Error('image');
  } finally {
    picture.close();
  }
}
