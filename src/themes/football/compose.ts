/** Draws everything that moves in the stadium. The caller has already drawn the still picture behind it. */
import type { CanvasContext } from '../stage/canvas';
import { type createRedEdge, drawLightning, drawRain, drawSplashes, getRedEdgeOpacity } from './draw-weather';
import type { StadiumLife } from './life';
import { drawFireworks, drawFlashes, drawWave } from './match/draw-fans';
import { drawPlay } from './match/draw-play';
import { getNetBulge } from './match/plays';
import type { Baked } from './stadium/backdrop';
import { drawBoards } from './stadium/boards';
import { drawGoal } from './stadium/goal';
import { drawScreen, type ScreenLayout } from './stadium/screen';

export interface Frame {
  baked: Baked;
  life: StadiumLife;
  redEdge: ReturnType<typeof createRedEdge>;
  /** The time of the animation in seconds. */
  t: number;
  power: number;
  crowd: boolean;
}

/**
 * Draws everything that moves in the stadium. While the big screen announces a goal, returns the layout of the screen's
 * text.
 */
export function drawMovingParts(
  pen: CanvasContext,
  { baked, life, redEdge, t, power, crowd }: Frame,
): ScreenLayout | undefined {
  const { camera, mood } = baked;
  const { match, fans, downpour, weather } = life;
  const shout = match.celebration ? { conceded: match.celebration.conceded, t } : undefined;
  if (shout) drawBoards(pen, camera, mood, shout);
  const layout = shout && baked.screen && drawScreen(pen, baked.screen, { ret: null, crash: mood === 'storm', shout });
  if (crowd) drawWave(pen, camera, fans);
  drawFlashes(pen, fans.flashes);
  drawGoal(pen, camera, match.play && getNetBulge(match.play), baked.dark);
  drawPlay(pen, camera, match);
  if (mood === 'storm') redEdge.draw(pen, camera, getRedEdgeOpacity(t, match.glow, power));
  drawSplashes(pen, downpour);
  drawFireworks(pen, fans);
  drawRain(pen, downpour, weather);
  drawLightning(pen, camera, downpour);
  return layout || undefined;
}
