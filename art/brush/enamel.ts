// Shapes that look like raised, glossy enamel, laid over one another. The stickers and the winter pictures are made of
// them.
import { findPaintedArea } from '../studio/cells';
import { withAlpha } from './colour';
import { radians } from './outlines';
import { createCanvas, getPixels, withSettings, type Paint, type CanvasContext } from './paper';
import { raiseShape } from './relief';
import { drawClipped, createDownwardGradient, fillOutline, strokeOutline } from './strokes';

/** Draws one part of a figure. */
export type Layer = (pen: CanvasContext) => void;
/** A single colour, or several as a gradient from the shape's top to its bottom. */
export type Glaze = string | readonly string[];

function boundsOf(outline: string): DOMRect {
  const drawing = document.createElementNS('http://www.w3.org/2000/svg', 'svg');
  const path = drawing.appendChild(document.createElementNS('http://www.w3.org/2000/svg', 'path'));
  path.setAttribute('d', outline);
  document.body.append(drawing);
  const bounds = path.getBBox();
  drawing.remove();
  return bounds;
}

function paintOf(pen: CanvasContext, outline: string, glaze: Glaze): Paint {
  if (typeof glaze === 'string') return glaze;
  const { y, height } = boundsOf(outline);
  return createDownwardGradient(pen, y, y + height, glaze);
}

export const flat =
  (outline: string, glaze: Glaze, globalAlpha = 1): Layer =>
  (pen) =>
    withSettings(pen, { globalAlpha }, () => fillOutline(pen, outline, paintOf(pen, outline, glaze)));

export const line =
  (outline: string, width: number, glaze: Glaze, globalAlpha = 1): Layer =>
  (pen) =>
    withSettings(pen, { globalAlpha }, () => strokeOutline(pen, outline, width, paintOf(pen, outline, glaze)));

export const group =
  (...layers: Layer[]): Layer =>
  (pen) =>
    layers.forEach((layer) => layer(pen));

/** Draws flat layers as one raised piece, which throws a small shadow on what is below. */
export const raised =
  (layer: Layer, swell = 1, gloss = 1): Layer =>
  (pen) => {
    const piece = createCanvas(pen.canvas.width, pen.canvas.height);
    const placement = pen.getTransform();
    piece.setTransform(placement);
    layer(piece);
    const painted = findPaintedArea(getPixels(piece), [0, 0, piece.canvas.width, piece.canvas.height]);
    if (!painted) return;
    // Only the piece and the space for its blur are processed, because a figure has about a hundred small pieces.
    const [x, y, width, height] = painted;
    const room = 4 + Math.ceil(Math.min(width, height) / 2);
    const cutOut = createCanvas(width + 2 * room, height + 2 * room);
    const image = piece.getImageData(x - room, y - room, cutOut.canvas.width, cutOut.canvas.height);
    raiseShape(image, swell, gloss);
    cutOut.putImageData(image, 0, 0);
    const unit = Math.hypot(placement.a, placement.b);
    const shadow = { shadowColor: withAlpha('#24102a', 0.42), shadowBlur: 2.6 * unit, shadowOffsetY: 1.2 * unit };
    const lay = (): void => pen.drawImage(cutOut.canvas, x - room, y - room);
    pen.save();
    pen.resetTransform();
    withSettings(pen, { ...shadow, globalCompositeOperation: 'source-atop' }, lay);
    lay();
    pen.restore();
  };

export const puff = (outline: string, glaze: Glaze, gloss = 1): Layer => raised(flat(outline, glaze), 1, gloss);
export const plate = (outline: string, glaze: Glaze): Layer => raised(flat(outline, glaze), 0.25);
export const wire = (outline: string, width: number, glaze: Glaze): Layer => raised(line(outline, width, glaze));

/** A flat shape with rounded corners. */
export const blunt = (outline: string, width: number, glaze: Glaze): Layer =>
  group(flat(outline, glaze), line(outline, width, glaze));

export const within =
  (outline: string, ...layers: Layer[]): Layer =>
  (pen) =>
    drawClipped(pen, outline, () => group(...layers)(pen));

/** A flat shape with markings that are cut off at its edge. */
export const marked = (outline: string, glaze: Glaze, ...marks: Layer[]): Layer =>
  group(flat(outline, glaze), within(outline, ...marks));

const moved =
  (move: (pen: CanvasContext) => void, layers: Layer[]): Layer =>
  (pen) => {
    pen.save();
    move(pen);
    group(...layers)(pen);
    pen.restore();
  };

export const placed = (x: number, y: number, scale: number, ...layers: Layer[]): Layer =>
  moved((pen) => pen.transform(scale, 0, 0, Math.abs(scale), x, y), layers);

export const turned = (degrees: number, x: number, y: number, ...layers: Layer[]): Layer =>
  moved((pen) => {
    pen.translate(x, y);
    pen.rotate(radians(degrees));
    pen.translate(-x, -y);
  }, layers);

/** The layers together with their mirror image, in a box of 100 units. */
export const paired = (...layers: Layer[]): Layer => group(...layers, placed(100, 0, -1, ...layers));
