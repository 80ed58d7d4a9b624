/** Draws one frame of the stadium: the prepared picture, and everything that moves in front of it. */
import type { Pen } from '../stage/brush';
import { type createRedEdge, drawLightning, drawRain, drawSplashes, edgeOpacity } from './draw-weather';
import type { Life } from './life';
import { drawFireworks, drawFlashes, drawWave } from './match/draw-fans';
import { drawPlay } from './match/draw-play';
import { bulgeOf } from './match/plays';
import type { Baked } from './stadium/backdrop';
import { drawBoards } from './stadium/boards';
import { drawGoal } from './stadium/goal';
import { drawScreen, type Layout } from './stadium/screen';

export interface Frame {
  baked: Baked;
  life: Life;
  redEdge: ReturnType<typeof createRedEdge>;
  /** In seconds. */
  t: number;
  power: number;
  crowd: boolean;
}

/** Returns the layout of the big screen's text while a goal is announced on it. */
export function drawLife(pen: Pen, { baked, life, redEdge, t, power, crowd }: Frame): Layout | undefined {
  const { camera, mood } = baked;
  const { match, fans, downpour, weather } = life;
  const shout = match.celebration ? { conceded: match.celebration.conceded, t } : undefined;
  if (shout) drawBoards(pen, camera, mood, shout);
  const layout = shout && baked.screen && drawScreen(pen, baked.screen, { ret: null, crash: mood === 'storm', shout });
  if (crowd) drawWave(pen, camera, fans);
  drawFlashes(pen, fans.flashes);
  drawGoal(pen, camera, match.play && bulgeOf(match.play), baked.dark);
  drawPlay(pen, camera, match);
  if (mood === 'storm') redEdge.draw(pen, camera, edgeOpacity(t, match.glow, power));
  drawSplashes(pen, downpour);
  drawFireworks(pen, fans);
  drawRain(pen, downpour, weather);
  drawLightning(pen, camera, downpour);
  return layout || undefined;
}
