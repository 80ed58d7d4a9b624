/**
 * The splash screen: a white night at the Palace Bridge, at any time of day and in any mood of the market. The
 * drawbridge closes while the app loads.
 */
import { clamp } from '../../../foundation/helpers';
import type { PictureSource } from '../../scene/picture-cache';
import { parseHexColour } from '../../scene/colours';
import { addNightCanvas } from '../../scene/night-splash';
import { createDecodedPictures } from '../../scene/decoded-pictures';
import { fillGlow, type CanvasContext, drawAsLight } from '../../stage/canvas';
import { createSurface, type Surface } from '../../stage/surfaces';
import { drawGull } from '../life/air';
import { fillRectangle } from '../life/strokes';
import { FAR_BANK, LAMP_HEADS } from '../pictured/anchors';
import { paintRiver, paintSky } from '../pictured/backdrop';
import { drawCityPicture } from '../pictured/city';
import { fitCamera } from '../pictured/fit';
import { drawBridgeLeaves, createBridgeLeaves } from '../pictured/leaves';
import { copySurface } from '../scene';
import { getSkyColours } from '../sky';
import { createDrawnSplash } from './drawn';
import { cityPictures, getDrawnCity, getPictureSource, waitForPictures } from '../picture-supply';

/**
 * Draws the moving parts of the splash screen over its still picture. `up` is how far the bridge is raised, from 0 to
 * 1, and `t` is the time in seconds.
 */
type Life = (pen: CanvasContext, up: number, t: number) => void;

const PICTURES = ['bridge-dull', 'bridge-night', 'bridge-leaf1-night', 'bridge-leaf2-night'];
const SKY = getSkyColours(-6.5, true, 0);
const ARRIVAL_SECONDS = 0.45;

/**
 * Returns how far the bridge is raised, from 0 to 1. The bridge stays open for a moment at first, and is closed well
 * before the splash screen ends (`progress` 1).
 */
function raisedAt(progress: number): number {
  const up = 1 - clamp((progress - 0.08) / 0.75, 0, 1);
  return up * up * (3 - 2 * up);
}

function paintNight(back: Surface, line: number): void {
  paintSky(back.ctx, back, SKY, line);
  paintRiver(back.ctx, back, SKY, line, parseHexColour('#070b14'));
}

function bakeNight(back: Surface, source: ReturnType<typeof getPictureSource>, pictures: PictureSource): Life | null {
  const { ctx: pen, width, height } = back;
  const drawn = source === 'drawing' && getDrawnCity();
  if (drawn) {
    paintNight(back, 0.7 * height);
    return createDrawnSplash(back, drawn, SKY, 0.7 * height);
  }
  const cam = fitCamera('bridge', width, height, Math.round(0.62 * height));
  paintNight(back, cam.P(FAR_BANK)[1]);
  if (source === 'none') return null;
  drawCityPicture(pen, cam.img, pictures.get('bridge-dull'));
  drawCityPicture(pen, cam.img, pictures.get('bridge-night'), 0.62);
  fillRectangle(pen, 'rgba(120, 110, 170, 0.12)', 0, 0, width, height);
  drawAsLight(pen, false, () => {
    for (const [x, y, perMetre] of LAMP_HEADS.bridge.map(cam.P)) {
      fillGlow(pen, x, y, 0, clamp(2.2 * perMetre, 2.5, 50), [
        [0, '255, 220, 160', 0.4],
        [1, '255, 200, 130', 0],
      ]);
    }
  });
  const leaves = createBridgeLeaves(cam, cityPictures, 'night');
  return leaves && ((front, up, t) => drawBridgeLeaves(front, leaves, up, t));
}

/**
 * Creates the splash screen, which shows only the sky and the river until the city's pictures are loaded. `onLoaded` is
 * called then, so that the caller can draw again.
 */
export function createSplash(host: HTMLElement, onLoaded: () => void) {
  const front = addNightCanvas(host, 'spb-splash');
  const { ctx: pen, width, height } = front;
  const back = createSurface(width, height, front.ratio);
  let baked: { source: string; life: Life | null; at: number } | undefined;
  let began: number | undefined;
  const prints = createDecodedPictures(cityPictures, onLoaded);
  prints.hold(PICTURES);
  void waitForPictures(cityPictures, PICTURES).then(onLoaded);

  /**
   * Draws a frame. `progress` is that of the splash screen, from 0 to 1. Without `now`, a still picture is drawn, for
   * users who have turned animation off.
   */
  function draw(progress: number, now?: number): void {
    const t = now === undefined ? 0 : (now - (began ??= now)) / 1000;
    const source = getPictureSource(prints, PICTURES);
    if (baked?.source !== source) baked = { source, life: bakeNight(back, source, prints), at: baked ? t : -Infinity };
    // The city is drawn transparently over the last frame, so that a newly loaded picture fades in.
    pen.globalAlpha = now === undefined ? 1 : clamp((t - baked.at) / ARRIVAL_SECONDS, 0.05, 1);
    copySurface(pen, back);
    baked.life?.(pen, raisedAt(progress), t);
    pen.globalAlpha = 1;
    const gull = { x: ((40 * t) % (width + 80)) - 40, y: 0.3 * height, size: 8, wing: 7 * t, bob: t };
    drawGull(pen, gull, 'rgba(240, 238, 232, 0.85)');
  }

  function remove(): void {
    prints.release();
    for (const surface of [front, back]) surface.resize(0, 0);
  }

  return { draw, remove };
}
