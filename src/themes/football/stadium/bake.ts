/**
 * Paints everything that stands still in the stadium as one picture. The result depends only on the setting and the
 * pictures.
 */
import type { Mood } from '../../mood/moods';
import type { Pictures } from '../../scene/album';
import { downward } from '../../scene/colours';
import { type Pen, rgba } from '../../stage/brush';
import { DAY, variants } from '../album';
import { type Camera, layPicture } from '../camera';
import type { MatchTime } from '../match-time';
import { drawBoards } from './boards';
import { drawBeam, drawGleam, drawHalo } from './floodlights';
import { drawScreenFrame, type Rect } from './screen';
import { FLOODLIGHTS } from './site';
import { drawSky } from './sky';

export interface Setting {
  camera: Camera;
  mood: Mood;
  time: MatchTime;
  /** How dark and how rainy the weather is, each from 0 to 1. */
  dark: number;
  rain: number;
  /** The place of the big screen; null if the page leaves no room for it. */
  screen: Rect | null;
}

const LIGHT: Record<MatchTime, number> = { day: 0, evening: 0.75, night: 1 };

export function cover(pen: Pen, { width, height }: Camera, fill: string | CanvasGradient, from = 0): void {
  pen.fillStyle = fill;
  pen.fillRect(0, from, width + 1, height + 1);
}

function drawPictures(pen: Pen, { camera, mood, time }: Setting, pictures: Pictures): void {
  const [base, over] = variants(mood, time).map((name) => pictures.get(name));
  if (!base) return cover(pen, camera, '#2a6e33', camera.gy - 10);
  layPicture(pen, camera, base);
  if (!over) return;
  pen.globalAlpha = time === 'day' ? 0.6 : 0.45;
  layPicture(pen, camera, over);
  pen.globalAlpha = 1;
  if (time === 'evening') cover(pen, camera, rgba('255, 140, 70', 0.08));
}

/** The floodlights reach the middle of the pitch, so the grass near the viewer is darker. */
function shadeNearGrass(pen: Pen, camera: Camera): void {
  const shade = downward(
    pen,
    camera.gy,
    camera.height,
    [0, rgba('0, 12, 4', 0.14)],
    [0.35, rgba('0, 12, 4', 0.3)],
    [1, rgba('0, 10, 4', 0.5)],
  );
  cover(pen, camera, shade, camera.gy);
}

function drawFloodlights(pen: Pen, { camera, mood, time, dark, rain }: Setting): void {
  const light = Math.max(LIGHT[time], 0.8 * dark);
  const lit = variants(mood, time).some((name) => name !== DAY);
  // In a crash the left floodlights are out.
  for (const bank of FLOODLIGHTS.slice(mood === 'storm' ? 1 : 0)) {
    if (lit) drawHalo(pen, camera, bank, light);
    if (lit) drawBeam(pen, camera, bank, (0.1 + 0.14 * rain) * light);
    if (rain > 0.3) drawGleam(pen, camera, bank, rain);
  }
}

export function bakeStadium(pen: Pen, setting: Setting, pictures: Pictures): void {
  const { camera, mood, time, rain, dark } = setting;
  drawSky(pen, setting);
  drawPictures(pen, setting, pictures);
  if (variants(mood, time)[0] !== DAY) shadeNearGrass(pen, camera);
  if (mood === 'storm') cover(pen, camera, rgba('8, 8, 16', 0.3));
  drawFloodlights(pen, setting);
  if (rain > 0.05) cover(pen, camera, rgba('12, 18, 28', 0.12 + 0.3 * dark));
  // The big screen and the boards are lit from inside, so they are painted after the rain's darkness.
  if (setting.screen) drawScreenFrame(pen, setting.screen, time !== 'day');
  drawBoards(pen, camera, mood);
}
