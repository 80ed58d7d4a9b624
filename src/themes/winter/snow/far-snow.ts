/** The distant snow: dots behind the page's panes, which become streaks in a blizzard. */
import { keep, stormy } from '../../sky/air';
import { dot, rgba, WHITE, type Pen } from '../../stage/brush';
import { between, TURN } from '../../stage/chance';
import type { Colours } from '../../sky/colours';
import type { WinterAir } from './flakes';

export interface Dot {
  x: number;
  y: number;
  radius: number;
  speed: number;
  /** The share of the wind's speed with which the dot moves sideways. */
  carried: number;
  sway: number;
  swayRate: number;
}

export const streaking = ({ cur }: WinterAir): boolean => cur.storm > 0.2;
const haste = ({ cur }: WinterAir): number => 1 + 3.2 * cur.storm;

function start({ random, width, height }: WinterAir, anywhere = false): Pick<Dot, 'x' | 'y'> {
  return {
    x: between(random, -0.1, 1.1) * width,
    y: anywhere ? between(random, -20, height) : between(random, -30, -4),
  };
}

function wantedDots(air: WinterAir): number {
  const amount = air.weatherOn ? air.cur.snow : 0.3;
  return Math.round((air.splash ? 60 : amount * (stormy(air) ? 220 : 120)) * air.pw);
}

export function stepDots(dots: Dot[], air: WinterAir, dt: number): void {
  const { random, wind, width, height } = air;
  const wanted = wantedDots(air);
  while (dots.length < wanted) {
    dots.push({
      ...start(air, dots.length < 0.7 * wanted),
      radius: between(random, 0.7, 2.1),
      speed: between(random, 28, 60),
      carried: between(random, 0.55, 0.9),
      sway: between(random, 0, TURN),
      swayRate: between(random, 0.8, 2),
    });
  }
  keep(dots, (one, at) => {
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

const everySecond = (dots: readonly Dot[], first: number): Dot[] => dots.filter((_, at) => at % 2 === first);
const tone = ({ light, fall }: Colours, alpha: number): string => rgba(light ? WHITE : fall, alpha);

/** Draws the path of each dot during the last `seconds`. */
function streaks(pen: Pen, dots: Dot[], air: WinterAir, seconds: number, width: number, colour: string): void {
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

/** Draws every second dot faint and the others bright, with one path for each of the two. */
export function drawDots(pen: Pen, dots: readonly Dot[], air: WinterAir, colours: Colours): void {
  for (const bright of [0, 1]) {
    const half = everySecond(dots, bright);
    if (streaking(air)) {
      const alpha = (bright ? 0.55 : 0.32) * (colours.light ? 1 : 0.9);
      streaks(pen, half, air, 0.05 * air.cur.storm, bright ? 1.6 : 1.1, tone(colours, alpha));
      continue;
    }
    pen.beginPath();
    for (const { x, y, radius } of half) dot(pen, x, y, radius);
    pen.fillStyle = tone(colours, (bright ? 0.75 : 0.45) * (colours.light ? 0.95 : 0.85));
    pen.fill();
  }
}

/**
 * Draws the blizzard in front of the panes. In light mode its lines aren't white, because those would cut through the
 * dark digits.
 */
export function drawStreaks(pen: Pen, dots: readonly Dot[], air: WinterAir, { light, fall }: Colours): void {
  const { storm } = air.cur;
  const colour = light ? rgba('140, 182, 226', 0.5 * storm) : rgba(fall, 0.38 * storm);
  streaks(pen, everySecond(dots, 0), air, 0.06 * storm, 1.3, colour);
}
