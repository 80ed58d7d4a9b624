/** Rain at two distances: behind the panes of the page, and in front of them, where it splashes on the tab bar. */
import type { AutumnWeather } from '../mood/autumn-weather';
import { keepMatching, type Air } from '../sky/air';
import { addDisc, rgba, type CanvasContext } from '../stage/canvas';
import { randomBetween, type NumberRange } from '../stage/random';
import type { SkyColours } from '../sky/colours';

/** A raindrop, which is drawn as a streak. `x` and `y` are the streak's lower end. */
export interface Drop {
  x: number;
  y: number;
  length: number;
  speed: number;
}

export interface Droplet {
  x: number;
  y: number;
  vx: number;
  vy: number;
  life: number;
  radius: number;
}

export interface Rain {
  far: Drop[];
  near: Drop[];
  droplets: Droplet[];
}

interface Depth {
  length: NumberRange;
  speed: NumberRange;
  /** The sideways speed of the rain, as a multiple of the wind's speed. */
  carried: number;
}

const FAR: Depth = { length: [9, 17], speed: [620, 900], carried: 0.9 };
const NEAR: Depth = { length: [18, 32], speed: [900, 1250], carried: 1.1 };
const MOST_DROPLETS = 160;
const GRAVITY = 900;

function start({ random, width, height }: Air, anywhere = false): Pick<Drop, 'x' | 'y'> {
  return {
    x: randomBetween(random, -0.15, 1.15) * width,
    y: anywhere ? randomBetween(random, -40, height) : randomBetween(random, -60, -10),
  };
}

/**
 * Adds drops until there are `wanted`. The first `anywhere` drops of the list start at random heights and the others
 * above the window. Otherwise all drops of a new rain would appear at the top at the same time.
 */
function fill(drops: Drop[], air: Air, { length, speed }: Depth, wanted: number, anywhere: number): void {
  while (drops.length < wanted) {
    const place = start(air, drops.length < anywhere);
    drops.push({ ...place, length: randomBetween(air.random, ...length), speed: randomBetween(air.random, ...speed) });
  }
}

/**
 * Moves the drops by `dt` seconds. A drop for which `ends` returns true starts again at the top. If there are more
 * drops than `wanted`, it is removed instead, so that rain stops gradually.
 */
function fall(drops: Drop[], air: Air, depth: Depth, wanted: number, dt: number, ends: (drop: Drop) => boolean): void {
  keepMatching(drops, (drop, at) => {
    drop.y += drop.speed * dt;
    drop.x += depth.carried * air.wind * dt;
    if (!ends(drop)) return true;
    Object.assign(drop, start(air));
    return at < wanted;
  });
}

function splashAt(droplets: Droplet[], { random, ground }: Air, x: number): void {
  const between = (low: number, high: number): number => randomBetween(random, low, high);
  for (let made = 0; made < 2; made++)
    droplets.push({
      x,
      y: ground - 1,
      vx: between(-60, 60),
      vy: -between(50, 130),
      life: between(0.14, 0.28),
      radius: between(0.6, 1.2),
    });
  droplets.splice(0, droplets.length - MOST_DROPLETS);
}

export function stepRain({ far, near, droplets }: Rain, air: Air<AutumnWeather>, dt: number): void {
  const { splash, height } = air;
  const amount = air.cur.rain * air.animationFactor;
  const wantedFar = splash ? 0 : Math.round(110 * amount);
  const wantedNear = Math.round((splash ? 70 : 24) * amount);
  fill(far, air, FAR, wantedFar, 0.6 * wantedFar);
  fill(near, air, NEAR, wantedNear, splash ? wantedNear : 0);
  // Existing droplets are moved before new ones are added, or a long step would end the new ones before they are drawn.
  keepMatching(droplets, (droplet) => {
    droplet.vy += GRAVITY * dt;
    droplet.x += droplet.vx * dt;
    droplet.y += droplet.vy * dt;
    return (droplet.life -= dt) > 0;
  });
  fall(far, air, FAR, wantedFar, dt, ({ y }) => y > height + 20);
  fall(near, air, NEAR, wantedNear, dt, ({ x, y }) => {
    const hits = !splash && y >= air.ground && x >= air.gx0 && x <= air.gx1;
    if (hits && air.random() < 0.6) splashAt(droplets, air, x);
    return hits || y > height + 30;
  });
}

/**
 * Draws the raindrops as streaks, of which every second one is thicker. All streaks of the same thickness are drawn
 * with a single call, which is faster. `boost` multiplies their opacity.
 */
export function drawRain(
  pen: CanvasContext,
  drops: readonly Drop[],
  wind: number,
  { light, fall }: SkyColours,
  boost = 1,
): void {
  for (const thick of [0, 1]) {
    pen.beginPath();
    for (const [at, { x, y, length, speed }] of drops.entries()) {
      if (at % 2 !== thick) continue;
      pen.moveTo(x, y);
      pen.lineTo(x - (0.9 * wind * length) / speed, y - length);
    }
    pen.lineWidth = thick ? 1.3 : 1;
    pen.strokeStyle = rgba(fall, (thick ? 0.34 : 0.22) * boost * (light ? 1.25 : 1));
    pen.stroke();
  }
}

export function drawDroplets(pen: CanvasContext, droplets: readonly Droplet[], { light, fall }: SkyColours): void {
  pen.beginPath();
  for (const { x, y, radius } of droplets) addDisc(pen, x, y, radius);
  pen.fillStyle = rgba(fall, light ? 0.7 : 0.6);
  pen.fill();
}
