import { SweepContext } from 'poly2tri';
import { noise } from '../brush/chance';
import { clamp, withAlpha, mixColours, pickColour } from '../brush/colour';
import { points, polygon, type Point } from '../brush/outlines';
import { drawBlurred, withSettings, type CanvasContext } from '../brush/paper';
import { createGradient, fillOutline, strokeOutline } from '../brush/strokes';
import { still, type Piece } from './figure';

/** A corner of a facet. */
interface Corner {
  x: number;
  y: number;
  /** How far it is toward the viewer. */
  z: number;
}

function distanceToEdge([x, y]: Point, outline: Point[]): number {
  const distances = outline.map(([fromX, fromY], at) => {
    const [toX, toY] = outline[(at + 1) % outline.length] ?? [fromX, fromY];
    const [dx, dy] = [toX - fromX, toY - fromY];
    const along = clamp(((x - fromX) * dx + (y - fromY) * dy) / (dx * dx + dy * dy));
    return Math.hypot(x - fromX - along * dx, y - fromY - along * dy);
  });
  return Math.min(...distances);
}

/**
 * Splits a piece into facets. That happens before the piece is moved into its pose, so the facets are the same in every
 * frame.
 */
function facetsOf({ outline, peaks = '', move = still }: Piece): Corner[][] {
  const edge = points(outline);
  const height = (peak: Point): number => 1.9 * distanceToEdge(peak, edge) ** 0.76 * (0.88 + 0.24 * noise(...peak));
  const cut = new SweepContext(edge.map(([x, y]) => ({ x, y, z: 0 })));
  cut.addPoints(points(peaks).map(([x, y]) => ({ x, y, z: height([x, y]) })));
  return cut
    .triangulate()
    .getTriangles()
    .map((triangle) =>
      (triangle.getPoints() as unknown as Corner[]).map(({ x, y, z }) => {
        const [movedX, movedY] = move([x, y]);
        return { x: movedX, y: movedY, z };
      }),
    );
}

function normalOf([a, b, c]: Corner[]): Corner {
  if (!a || !b || !c) return { x: 0, y: 0, z: 1 };
  const x = (b.y - a.y) * (c.z - a.z) - (b.z - a.z) * (c.y - a.y);
  const y = (b.z - a.z) * (c.x - a.x) - (b.x - a.x) * (c.z - a.z);
  const z = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
  const length = Math.hypot(x, y, z) * (z < 0 ? -1 : 1);
  return { x: x / length, y: y / length, z: z / length };
}

/**
 * The direction in which a facet without an inner point faces. Such a facet is a small tip; if it counted as flat, it
 * would be as bright as the animal's side.
 */
const TUFT: Corner = { x: 0, y: 0.4, z: 0.9 };

/** The main light comes from above and in front of the animal, a weak second one from behind and below. */
function paintFacet(pen: CanvasContext, facet: Corner[], { stone, far }: Piece): void {
  const normal = facet.every(({ z }) => z === 0) ? TUFT : normalOf(facet);
  const corners = facet.map(({ x, y }): Point => [x, y]);
  const [top = [0, 0], , bottom = top] = corners.toSorted((a, b) => a[1] - a[0] / 2 - (b[1] - b[0] / 2));
  const main = 0.42 * normal.x - 0.72 * normal.y + 0.55 * normal.z;
  const answer = clamp(-0.8 * normal.x + 0.45 * normal.y) ** 2;
  const light = (0.23 + 0.62 * main + 0.4 * answer + (230 - top[1]) / 1500) * (far ? 0.62 : 1);
  const glaze = createGradient(pen, top, bottom, [pickColour(stone, light + 0.06), pickColour(stone, light - 0.05)]);
  fillOutline(pen, polygon(corners), glaze);
  strokeOutline(pen, polygon(corners), 0.5, glaze);
  strokeOutline(
    pen,
    polygon(corners),
    0.45,
    withAlpha(mixColours(pickColour(stone, light + 0.3), '#ffffff', 0.15), 0.4),
  );
}

function paintPiece(pen: CanvasContext, piece: Piece): void {
  const outline = polygon(points(piece.outline).map(piece.move ?? still));
  const [shade = '#000000'] = piece.stone;
  if (piece.shines) {
    drawBlurred(pen, 3, () => strokeOutline(pen, outline, 4, withAlpha(shade, 0.8)));
    fillOutline(pen, outline, pickColour(piece.stone, 1));
    return;
  }
  withSettings(pen, { globalCompositeOperation: 'source-atop' }, () => {
    pen.translate(-2, 3);
    drawBlurred(pen, 4, () => fillOutline(pen, outline, withAlpha(shade, 0.5)));
  });
  strokeOutline(pen, outline, 1.6, withAlpha(pickColour(piece.stone, 0.25), 0.8));
  for (const facet of facetsOf(piece)) paintFacet(pen, facet, piece);
}

export const paintFigure = (pen: CanvasContext, pieces: Piece[]): void =>
  pieces.forEach((piece) => paintPiece(pen, piece));
