export type Pen = CanvasRenderingContext2D;
export type Paint = string | CanvasGradient;

/** A clear canvas of width × height units, each `scale` pixels wide. */
export function paper(width: number, height: number, scale = 1): Pen {
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(width * scale);
  canvas.height = Math.round(height * scale);
  const pen = canvas.getContext('2d', { willReadFrequently: true });
  if (!pen) throw new Error('No 2D canvas');
  pen.scale(scale, scale);
  return pen;
}

export const pixelsOf = (pen: Pen): ImageData => pen.getImageData(0, 0, pen.canvas.width, pen.canvas.height);

/** Draws with some of the pen's settings changed, and gives the pen back as it was. */
export function using(pen: Pen, settings: Partial<Pen>, draw: () => void): void {
  pen.save();
  Object.assign(pen, settings);
  draw();
  pen.restore();
}

/** Whatever is drawn adds light to what lies under it. */
export const asLight = (pen: Pen, draw: () => void): void => using(pen, { globalCompositeOperation: 'lighter' }, draw);

/** Draws out of focus; the radius is in the pen's units. */
export function blurred(pen: Pen, radius: number, draw: () => void): void {
  const { a, b } = pen.getTransform();
  using(pen, { filter: `blur(${radius * Math.hypot(a, b)}px)` }, draw);
}

/** The picture at half its size: painting large and halving gives cleaner edges than painting small. */
export function halved(pen: Pen): Pen {
  const half = paper(pen.canvas.width / 2, pen.canvas.height / 2);
  half.drawImage(pen.canvas, 0, 0, half.canvas.width, half.canvas.height);
  return half;
}
