import { STADIUM_PICTURES } from '../../src/themes/football/pictures';
import { placed } from '../brush/enamel';
import { halveSize, createCanvas } from '../brush/paper';
import { paintGoalLine } from './goal-line';
import { paintPitch } from './pitch';
import { poster } from './poster';
import { paintBackWall, paintRoof } from './roof';
import type { Match } from './site';
import { getPlayerFigure } from './squad';
import { paintStand } from './stand';

/** The stadium at twice the size given in the app's table; wide windows use this large copy. */
export function stadium(match: Match): HTMLCanvasElement {
  const pen = createCanvas(STADIUM_PICTURES.w, STADIUM_PICTURES.h, 2);
  const night = match !== 'day';
  paintPitch(pen, night);
  paintBackWall(pen, night);
  paintStand(pen, match);
  paintRoof(pen, match);
  paintGoalLine(pen, night);
  return pen.canvas;
}

/** The sheet with all players. A cell is 230 cm high, and the feet are 6.5 % above its lower edge. */
export function players(): HTMLCanvasElement {
  const cells = Object.entries(STADIUM_PICTURES.sprites);
  const pen = createCanvas(Math.max(...cells.map(([, [x, , width]]) => x + width)), 144);
  for (const [name, [x, y, width, height]] of cells) {
    const large = createCanvas(width, height, 4);
    placed(width / 2, height * 0.935, height / 230, getPlayerFigure(name))(large);
    pen.drawImage(halveSize(halveSize(large)).canvas, x, y);
  }
  return pen.canvas;
}

export function thumb(width: number, height: number): HTMLCanvasElement {
  return poster(stadium('night'), width, height);
}
