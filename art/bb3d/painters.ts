import { halved, paper } from '../brush/paper';
import { at } from '../brush/strokes';
import { bear } from './bear';
import { bull } from './bull';
import { paintFigure } from './facets';
import { DUEL, PORTRAIT } from './layout';

const ANIMALS = { bull, bear };

/** The point of the ground around which both animals are drawn. */
const FOOT = [355, 380] as const;

function stand(pen: CanvasRenderingContext2D, x: number, ground: number, scale: number, draw: () => void): void {
  at(pen, [x - FOOT[0] * scale, ground - FOOT[1] * Math.abs(scale)], scale, draw);
}

export function portrait(animal: keyof typeof ANIMALS, pose: number, x: number, scale: number): HTMLCanvasElement {
  const pen = paper(PORTRAIT.width, PORTRAIT.height, 2);
  stand(pen, x, PORTRAIT.ground, scale, () => paintFigure(pen, ANIMALS[animal](pose)));
  return halved(pen).canvas;
}

/** The frame at `progress`: from 0 to 1 the bear lowers its paw and the bull raises its head. */
export function duel(progress: number): HTMLCanvasElement {
  const pen = paper(DUEL.width, DUEL.height, 2);
  stand(pen, 176, DUEL.ground, 0.75, () => paintFigure(pen, bear(1 - progress)));
  stand(pen, 530, DUEL.ground, -0.77, () => paintFigure(pen, bull(progress)));
  return halved(pen).canvas;
}
