/**
 * Paints the still parts of the stadium as one picture: the sky, the pitch, the stands, the floodlights, the boards and
 * the big screen's frame.
 */
import type { Mood } from '../../mood/moods';
import type { PictureSource } from '../../scene/picture-cache';
import { createDownwardGradient } from '../../scene/colours';
import { type CanvasContext, rgba } from '../../stage/canvas';
import { DAY, getStadiumPictures } from '../album';
import { type Camera, drawStadiumPicture } from '../camera';
import type { MatchTime } from '../match-time';
import { drawBoards } from './boards';
import { drawBeam, drawGleam, drawHalo } from './floodlights';
import { drawScreenFrame, type Rect } from './screen';
import { FLOODLIGHTS } from './site';
import { drawSky } from './sky';

export interface StadiumSetting {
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

export function fillStadium(
  pen: CanvasContext,
  { width, height }: Camera,
  fill: string | CanvasGradient,
  from = 0,
): void {
  pen.fillStyle = fill;
  pen.fillRect(0, from, width + 1, height + 1);
}

function drawPictures(pen: CanvasContext, { camera, mood, time }: StadiumSetting, pictures: PictureSource): void {
  const [base, over] = getStadiumPictures(mood, time).map((name) => pictures.get(name));
  if (!base) return fillStadium(pen, camera, '#2a6e33', camera.gy - 10);
  drawStadiumPicture(pen, camera, base);
  if (!over) return;
  pen.globalAlpha = time === 'day' ? 0.6 : 0.45;
  drawStadiumPicture(pen, camera, over);
  pen.globalAlpha = 1;
  if (time === 'evening') fillStadium(pen, camera, rgba('255, 140, 70', 0.08));
}

/** Darkens the grass near the viewer, because the floodlights reach only the middle of the pitch. */
function shadeNearGrass(pen: CanvasContext, camera: Camera): void {
  const shade = createDownwardGradient(
    pen,
    camera.gy,
    camera.height,
    [0, rgba('0, 12, 4', 0.14)],
    [0.35, rgba('0, 12, 4', 0.3)],
    [1, rgba('0, 10, 4', 0.5)],
  );
  fillStadium(pen, camera, shade, camera.gy);
}

function drawFloodlights(pen: CanvasContext, { camera, mood, time, dark, rain }: StadiumSetting): void {
  const light = Math.max(LIGHT[time], 0.8 * dark);
  const lit = getStadiumPictures(mood, time).some((name) => name !== DAY);
  // In a crash the left floodlights are out.
  for (const bank of FLOODLIGHTS.slice(mood === 'storm' ? 1 : 0)) {
    if (lit) drawHalo(pen, camera, bank, light);
    if (lit) drawBeam(pen, camera, bank, (0.1 + 0.14 * rain) * light);
    if (rain > 0.3) drawGleam(pen, camera, bank, rain);
  }
}

export function bakeStadium(pen: CanvasContext, setting: StadiumSetting, pictures: PictureSource): void {
  const { camera, mood, time, rain, dark } = setting;
  drawSky(pen, setting);
  drawPictures(pen, setting, pictures);
  if (getStadiumPictures(mood, time)[0] !== DAY) shadeNearGrass(pen, camera);
  if (mood === 'storm') fillStadium(pen, camera, rgba('8, 8, 16', 0.3));
  drawFloodlights(pen, setting);
  if (rain > 0.05) fillStadium(pen, camera, rgba('12, 18, 28', 0.12 + 0.3 * dark));
  // The big screen and the boards are lit from inside, so they are painted after the rain's darkness.
  if (setting.screen) drawScreenFrame(pen, setting.screen, time !== 'day');
  drawBoards(pen, camera, mood);
}
