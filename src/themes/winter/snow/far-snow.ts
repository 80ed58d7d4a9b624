/**
 * The distant snow: dots behind the page's panes. In a blizzard they are drawn as streaks, some of them also in front
 * of the panes.
 */
import { keepMatching, isStormy } from '../../sky/air';
import { addDisc, rgba, WHITE, type CanvasContext } from '../../stage/canvas';
import { randomBetween, FULL_TURN } from '../../stage/random';
import type { SkyColours } from '../../sky/colours';
import type { WinterAir } from './flakes';

export interface SnowDot {
  x: number;
  y: number;
  radius: number;
  speed: number;
  /** The share of the wind's speed with which the dot moves sideways. */
  carried: number;
  sway: number;
  swayRate: number;
}

export const isStreaking = ({ cur }: WinterAir): boolean => cur.storm > 0.2;
const haste = ({ cur }: WinterAir): number => 1 + 3.2 * cur.storm;

function start({ random, width, height }: WinterAir, anywhere = false): Pick<SnowDot, 'x' | 'y'> {
  return {
    x: randomBetween(random, -0.1, 1.1) * width,
    y: anywhere ? randomBetween(random, -20, height) : randomBetween(random, -30, -4),
  };
}

function wantedDots(air: WinterAir): number {
  const amount = air.weatherOn ? air.cur.snow : 0.3;
  return Math.round((air.splash ? 60 : amount * (isStormy(air) ? 220 : 120)) * air.animationFactor);
}

export function stepDots(dots: SnowDot[], air: WinterAir, dt: number): void {
  const { random, wind, width, height } = air;
  const wanted = wantedDots(air);
  while (dots.length < wanted) {
    dots.push({
      ...start(air, dots.length < 0.7 * wanted),
      radius: randomBetween(random, 0.7, 2.1),
      speed: randomBetween(random, 28, 60),
      carried: randomBetween(random, 0.55, 0.9),
      sway: randomBetween(random, 0, FULL_TURN),
      swayRate: randomBetween(random, 0.8, 2),
    });
  }
  keepMatching(dots, (one, at) => {
    one.sway += one.swayRate * dt;
    one.y += one.speed * haste(air) * dt;
    one.x += (wind * one.carried + 8 * Math.sin(one.sway)) * dt;
    if (one.y <= height + 10 && one.x >= -40 && one.x <= width + 40) return true;
    // In a strong wind, snow that begins at the top never reaches the corner from which the wind blows, so half of it
    // begins at the side.
    const sideways = Math.abs(wind) > 150 && random() < 0.5;
    Object.assign(one, sideways ? { x: wind > 0 ? -10 : width + 10, y: random() * height } : start(air));
    return at < wanted;
  });
}

const everySecond = (dots: readonly SnowDot[], first: number): SnowDot[] => dots.filter((_, at) => at % 2 === first);
const tone = ({ light, fall }: SkyColours, alpha: number): string => rgba(light ? WHITE : fall, alpha);

/** Draws the path of each dot during the last `seconds`. */
function streaks(
  pen: CanvasContext,
  dots: SnowDot[],
  air: WinterAir,
  seconds: number,
  width: number,
  colour: string,
): void {
  pen.beginPath();
  for (const { x, y, speed, carried } of dots) {
    pen.moveTo(x, y);
    pen.lineTo(x - air.wind * carried * seconds, y - speed * haste(air) * seconds);
  }
  pen.lineCap = 'round';
  pen.lineWidth = width;
  pen.strokeStyle = colour;
  pen.stroke();
}

/**
 * Draws the dots or, in a blizzard, streaks. Every second one is faint and the others are bright; each half is drawn as
 * a single path.
 */
export function drawDots(pen: CanvasContext, dots: readonly SnowDot[], air: WinterAir, colours: SkyColours): void {
  for (const bright of [0, 1]) {
    const half = everySecond(dots, bright);
    if (isStreaking(air)) {
      const alpha = (bright ? 0.55 : 0.32) * (colours.light ? 1 : 0.9);
      streaks(pen, half, air, 0.05 * air.cur.storm, bright ? 1.6 : 1.1, tone(colours, alpha));
      continue;
    }
    pen.beginPath();
    for (const { x, y, radius } of half) addDisc(pen, x, y, radius);
    pen.fillStyle = tone(colours, (bright ? 0.75 : 0.45) * (colours.light ? 0.95 : 0.85));
    pen.fill();
  }
}

/**
 * Draws the blizzard's streaks in front of the panes. In light mode the streaks are blue, because white ones would make
 * the dark digits hard to read.
 */
export function drawStreaks(
  pen: CanvasContext,
  dots: readonly SnowDot[],
  air: WinterAir,
  { light, fall }: SkyColours,
): void {
  const { storm } = air.cur;
  const colour = light ? rgba('140, 182, 226', 0.5 * storm) : rgba(fall, 0.38 * storm);
  streaks(pen, everySecond(dots, 0), air, 0.06 * storm, 1.3, colour);
}
