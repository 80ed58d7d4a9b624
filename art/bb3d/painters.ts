import { halveSize, createCanvas } from '../brush/paper';
import { drawAt } from '../brush/strokes';
import { bear } from './bear';
import { bull } from './bull';
import { paintFigure } from './facets';
import { DUEL, PORTRAIT } from './layout';

const ANIMALS = { bull, bear };

/** The point of the ground around which both animals are drawn. */
const FOOT = [355, 380] as const;

function stand(pen: CanvasRenderingContext2D, x: number, ground: number, scale: number, draw: () => void): void {
  drawAt(pen, [x - FOOT[0] * scale, ground - FOOT[1] * Math.abs(scale)], scale, draw);
}

export function portrait(animal: keyof typeof ANIMALS, pose: number, x: number, scale: number): HTMLCanvasElement {
  const pen = createCanvas(PORTRAIT.width, PORTRAIT.height, 2);
  stand(pen, x, PORTRAIT.ground, scale, () => paintFigure(pen, ANIMALS[animal](pose)));
  return halveSize(pen).canvas;
}

/** The frame at `progress`: from 0 to 1 the bear lowers its paw and the bull raises its head. */
export function duel(progress: number): HTMLCanvasElement {
  const pen = createCanvas(DUEL.width, DUEL.height, 2);
  stand(pen, 176, DUEL.ground, 0.75, () => paintFigure(pen, bear(1 - progress)));
  stand(pen, 530, DUEL.ground, -0.77, () => paintFigure(pen, bull(progress)));
  return halveSize(pen).canvas;
}
