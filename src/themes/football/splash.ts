/** The splash screen of the football theme: as the app loads, a ball flies into the upper corner of the goal. */
import type { DrawableImage } from '../scene/picture-cache';
import { createDownwardGradient } from '../scene/colours';
import { addNightCanvas } from '../scene/night-splash';
import { createDecodedPictures } from '../scene/decoded-pictures';
import type { Point3D } from '../scene/projection';
import { createSurface } from '../stage/surfaces';
import { stadiumPictures, NIGHT } from './album';
import { drawStadiumPicture, projectPoint, createSplashCamera } from './camera';
import { drawFlashes } from './match/draw-fans';
import { drawBall } from './match/draw-play';
import { pickRandomSeat, type Fans } from './match/fans';
import { BALL_REST_HEIGHT, easeInOut, clampToUnit } from './match/plays';
import { fillStadium } from './stadium/bake';
import { drawBoards } from './stadium/boards';
import { drawHalo } from './stadium/floodlights';
import { type Bulge, drawGoal } from './stadium/goal';
import { FLOODLIGHTS } from './stadium/site';

const MOST_FLASHES = 30;
/**
 * The pixels per metre with which the fans' camera flashes are drawn. At the real scale of this near view they would be
 * too large.
 */
const FLASH_SCALE = 7;

const dusk = (at: number, opacity: number) => [at, `rgba(2, 6, 15, ${opacity})`] as const;

/**
 * Returns where the ball is and how it bulges the net when the app has loaded to `progress`, from 0 to 1. `inNet` goes
 * from 0 to 1 after the ball has reached the net.
 */
function shotAt(progress: number): { ball: Point3D; bulge: Bulge; inNet: number } {
  const flown = easeInOut(clampToUnit((progress - 0.15) / 0.55));
  const inNet = clampToUnit((progress - 0.7) / 0.25);
  const y = inNet
    ? Math.max(BALL_REST_HEIGHT, 2 - 2 * inNet ** 2)
    : 0.4 + 1.6 * flown + 2.2 * Math.sin(Math.PI * flown);
  const bulge = { x: 2.7, y: 2, depth: Math.sin(Math.PI * inNet) };
  return { ball: [-3 + 5.7 * flown, y, 26 - 27 * flown - 0.4 * inNet], bulge, inNet };
}

/** Adds the splash screen's canvas to `host`. `onLoaded` is called when the stadium's picture has loaded or failed. */
export function createSplash(host: HTMLElement, onLoaded: () => void) {
  const surface = addNightCanvas(host, 'fb-splash');
  const { width, height } = surface;
  const night = createSurface(width, height, surface.ratio);
  const camera = createSplashCamera(width, height);
  const prints = createDecodedPictures(stadiumPictures, onLoaded);
  prints.hold([NIGHT]);
  let pictured: boolean | undefined;
  let flashes: Fans['flashes'] = [];

  function bake(picture: DrawableImage | null): void {
    const pen = night.ctx;
    fillStadium(pen, camera, createDownwardGradient(pen, 0, camera.gy, [0, '#02060f'], [1, '#0c1d36']));
    if (!picture) return fillStadium(pen, camera, '#1f5a2a', camera.gy);
    drawStadiumPicture(pen, camera, picture);
    for (const bank of FLOODLIGHTS) drawHalo(pen, camera, bank, 1);
    drawBoards(pen, camera, 'clouds');
    // The gradient darkens the areas behind the logo and its text, which stand in front of the crowd, and behind the
    // quotation on the grass.
    fillStadium(
      pen,
      camera,
      createDownwardGradient(
        pen,
        0,
        height,
        dusk(0, 0.2),
        dusk(0.25, 0.45),
        dusk(0.42, 0.8),
        dusk(0.58, 0.8),
        dusk(0.72, 0.1),
        dusk(0.84, 0.72),
      ),
    );
  }

  function step(progress: number, dt: number): void {
    flashes = flashes.filter((flash) => (flash.life -= dt) > 0);
    if (shotAt(progress).inNet > 0.05 && flashes.length < MOST_FLASHES && Math.random() < 0.6) {
      const [x, y] = projectPoint(camera, pickRandomSeat(Math.random, 40));
      flashes.push({ head: [x, y, FLASH_SCALE], life: 0.2 });
    }
  }

  /**
   * Draws a frame. `progress` is how far the app has loaded, from 0 to 1. `t` is the time in seconds, by which the ball
   * spins.
   */
  function draw(progress: number, t: number): void {
    const picture = prints.get(NIGHT);
    if (pictured !== Boolean(picture)) bake(picture);
    pictured = Boolean(picture);
    const { ctx: pen } = surface;
    const { ball, bulge, inNet } = shotAt(progress);
    pen.drawImage(night.canvas, 0, 0, width, height);
    drawGoal(pen, camera, bulge);
    drawBall(pen, camera, { at: ball, spin: inNet < 1 ? 9 * t : 0 });
    drawFlashes(pen, flashes);
  }

  function still(): void {
    flashes = [];
    draw(1, 0);
  }

  function remove(): void {
    prints.release();
    surface.canvas.parentElement?.remove();
    for (const each of [surface, night]) each.resize(0, 0);
  }

  return { step, draw, still, remove };
}
