/** The sky over the stadium's roof: its colours for the time of day, stars on a dry night, clouds on a bad day. */
import { createDownwardGradient, mixColours, formatColour } from '../../scene/colours';
import { createSeededRandom } from '../../scene/seeded-random';
import { createFadingStops, fillGlow, type CanvasContext, rgba, fillDownwardGradient, WHITE } from '../../stage/canvas';
import { randomBetween } from '../../stage/random';
import { projectPoint } from '../camera';
import type { MatchTime } from '../match-time';
import type { StadiumSetting } from './bake';
import { ROOF_LINE } from './site';

const SKIES: Record<MatchTime, readonly [top: string, middle: string, bottom: string]> = {
  day: ['#2E6FC0', '#6FA8E0', '#BFE0F6'],
  evening: ['#141B45', '#4B3A7A', '#F08A4B'],
  night: ['#030712', '#081430', '#12264A'],
};
const SEED = 1607;

/**
 * Starts a new generator from the fixed seed on each call, so a repaint puts the stars at the same
 * shares of the width and of the roof's height. The band for them is at least 10 pixels high, even
 * if the roof line is projected above the picture.
 */
function drawStars(pen: CanvasContext, width: number, roof: number): void {
  const random = createSeededRandom(SEED);
  for (let star = 0; star < 40; star++) {
    pen.fillStyle = rgba(WHITE, randomBetween(random, 0.3, 0.8));
    pen.fillRect(random() * width, random() * Math.max(10, roof), 1.2, 1.2);
  }
}

function drawClouds(pen: CanvasContext, { camera: { width }, mood, dark }: StadiumSetting, base: number): void {
  const random = createSeededRandom(SEED);
  const crash = mood === 'storm';
  for (let cloud = 0; cloud < (crash ? 26 : 18); cloud++) {
    // In a storm clouds 0, 3, 6 and so on are dark red, 9 of the 26, and the rest are nearly
    // black.
    const colour = !crash ? '58, 64, 76' : cloud % 3 ? '18, 14, 22' : '70, 14, 24';
    const [x, y] = [randomBetween(random, -0.1, 1.1) * width, random() * 0.8 * base];
    // The size grows more slowly than the width: the factor is 1.4 at a width of 400 and 2.4 at
    // 800.
    fillGlow(pen, x, y, 0, randomBetween(random, 40, 90) * (width / 400 + 0.4), createFadingStops(colour, 0.55 * dark));
  }
  if (!crash) return;
  // Comes after the clouds, so that the red also tints them. It grows from nothing at the top to
  // 0.28 at `base`.
  fillDownwardGradient(pen, width, base, [
    [0, '110, 10, 25', 0],
    [1, '150, 16, 32', 0.28],
  ]);
}

export function drawSky(pen: CanvasContext, setting: StadiumSetting): void {
  const { camera, time, dark, rain } = setting;
  const [, roof] = projectPoint(camera, ROOF_LINE);
  const [top, middle, bottom] = SKIES[time];
  // `dark` sets the share of grey: 0.8 gives 0.68, and even 1 leaves some of the time's own
  // colour.
  const greyed = (colour: string, grey: string): string => formatColour(mixColours(colour, grey, 0.85 * dark));
  pen.fillStyle = createDownwardGradient(
    pen,
    0,
    Math.max(40, roof + 40),
    [0, greyed(top, '#1b2230')],
    [0.6, greyed(middle, '#2a3242')],
    [1, greyed(bottom, '#3a4352')],
  );
  pen.fillRect(0, 0, camera.width + 1, camera.height + 1);
  // The order matters: the gradient fills the whole picture, and stars must be there before the
  // clouds that may cover them.
  if (time === 'night' && rain < 0.3) drawStars(pen, camera.width, roof);
  if (dark > 0.2) drawClouds(pen, setting, Math.max(60, roof + 50));
}
