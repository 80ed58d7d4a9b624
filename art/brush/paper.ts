export type CanvasContext = CanvasRenderingContext2D;
export type Paint = string | CanvasGradient;

/** Creates an empty canvas of width × height units. A unit is `scale` pixels wide. */
export function createCanvas(width: number, height: number, scale = 1): CanvasContext {
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(width * scale);
  canvas.height = Math.round(height * scale);
  const pen = canvas.getContext('2d', { willReadFrequently: true });
  if (!pen) throw new Error('No 2D canvas');
  pen.scale(scale, scale);
  return pen;
}

export const getPixels = (pen: CanvasContext): ImageData => pen.getImageData(0, 0, pen.canvas.width, pen.canvas.height);

/** Runs `draw` with some of the canvas's settings changed, and restores them afterwards. */
export function withSettings(pen: CanvasContext, settings: Partial<CanvasContext>, draw: () => void): void {
  pen.save();
  Object.assign(pen, settings);
  draw();
  pen.restore();
}

/** Runs `draw` so that its colours add light to what is below. */
export const drawAsLight = (pen: CanvasContext, draw: () => void): void =>
  withSettings(pen, { globalCompositeOperation: 'lighter' }, draw);

/** Runs `draw` and blurs the result. The radius is in the canvas's units. */
export function drawBlurred(pen: CanvasContext, radius: number, draw: () => void): void {
  const { a, b } = pen.getTransform();
  withSettings(pen, { filter: `blur(${radius * Math.hypot(a, b)}px)` }, draw);
}

/** Returns the picture at half its size. Edges look better when a picture is painted large and then reduced. */
export function halveSize(pen: CanvasContext): CanvasContext {
  const half = createCanvas(pen.canvas.width / 2, pen.canvas.height / 2);
  half.drawImage(pen.canvas, 0, 0, half.canvas.width, half.canvas.height);
  return half;
}
