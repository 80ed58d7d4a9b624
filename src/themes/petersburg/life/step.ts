/**
 * Moves the clouds, gulls, rain, boats and other things of the city on by one time step. `dt` is the step in seconds,
 * and `now` is the time in milliseconds.
 */
import { stepSparks } from '../../scene/sparks';
import { randomBetween } from '../../stage/random';
import { isBridgeRaised, type CityTime } from '../time';
import { isRiverView } from '../walls';
import { launchShip, type CityPlace, SALUTE, launchFireworks, sendGull, type CityLife } from './world';

const SMOKE_SECONDS = 5;
/** The x at which the ship stands still if animation is soft or off, as a share of the window's width. */
const MOORING = 0.62;

/**
 * Returns a factor for how often gulls and fireworks appear and how much rain falls, by the chosen strength of
 * animation.
 */
const getAbundance = ({ power }: CityPlace): number => Math.max(0.6, power);

function stepClouds({ random, clouds, cur }: CityLife, { width }: CityPlace, dt: number): void {
  const between = (low: number, high: number): number => randomBetween(random, low, high);
  // A window 1400 pixels wide gets 12 clouds. The list only grows, and its order must not change,
  // because `drawClouds` finds each cloud's picture by its index.
  while (clouds.length < Math.max(4, Math.round(width / 120)))
    clouds.push({ x: between(-200, width), y: between(0.02, 0.32), scale: between(0.6, 1.3), v: between(4, 10) });
  for (const cloud of clouds) {
    cloud.x += (cloud.v + 0.4 * cur.wind) * dt;
    // A picture is 360 pixels wide before scaling, so a cloud that starts again at -380 times its
    // scale is completely hidden at first.
    if (cloud.x > width + 40) cloud.x = -380 * cloud.scale;
  }
}

/**
 * `next.gull` is null while no gulls may come. When they may again, the first waits 4 to 9 seconds
 * instead of appearing at once. Gulls already in flight are moved in either case and leave the
 * window by themselves.
 */
function stepGulls(world: CityLife, place: CityPlace, alt: number, dt: number, now: number): void {
  const { random, cur, next } = world;
  if (place.power <= 0 || cur.flood >= 0.3 || alt <= -8) next.gull = null;
  else if (next.gull === null) next.gull = now + randomBetween(random, 4000, 9000);
  else if (now >= next.gull) {
    sendGull(world, place);
    if (random() < 0.4) sendGull(world, place);
    const pause = cur.cloud > 0.6 ? randomBetween(random, 8000, 16_000) : randomBetween(random, 14_000, 28_000);
    // A higher abundance shortens the pause: a power of 2 halves it, while any power below 0.6
    // counts as 0.6.
    next.gull = now + pause / getAbundance(place);
  }
  for (const gull of world.gulls) {
    gull.x += gull.v * dt;
    gull.wing += 7 * dt;
    gull.bob += dt;
  }
  world.gulls = world.gulls.filter(({ x }) => x > -60 && x < place.width + 60);
}

function stepRain({ random, drops, cur }: CityLife, place: CityPlace, dt: number): void {
  const between = (low: number, high: number): number => randomBetween(random, low, high);
  const { wall, width, height } = place;
  // Full rain in the courtyard with power 0 gives 110 * 0.6 = 66 drops, and elsewhere with power 1
  // it gives 150.
  const count = Math.round(cur.rain * (wall === 'yard' ? 110 : 150) * getAbundance(place));
  while (drops.length < count)
    drops.push({
      x: between(-0.1, 1.1) * width,
      y: between(-height, height),
      v: between(420, 640),
      length: between(6, 13),
    });
  // The loop above has filled the list to at least `count`, so this can only remove drops when the
  // rain eases.
  drops.length = count;
  for (const drop of drops) {
    drop.y += drop.v * dt;
    drop.x += 1.2 * cur.wind * dt;
    // A drop that has left the window is used again with the same speed and length, and starts
    // just above the upper edge.
    if (drop.y > height) Object.assign(drop, { x: between(-0.1, 1.1) * width, y: between(-60, -5) });
  }
}

function stepSalute(world: CityLife, place: CityPlace, dt: number, now: number): void {
  const { random, cur, next } = world;
  if (cur.gold <= 0.5 || place.power <= 0) next.salvo = null;
  else if (next.salvo === null) next.salvo = now + 600;
  else if (now >= next.salvo) {
    launchFireworks(world, place);
    next.salvo = now + randomBetween(random, 4000, 9000) / getAbundance(place);
  }
  // The sparks are stepped whatever the mood, so a salvo in the air burns out even after the
  // salute has ended.
  world.sparks = stepSparks(world.sparks, SALUTE, dt);
}

function stepShip(world: CityLife, place: CityPlace, dt: number, now: number): void {
  const { width, power, wall } = place;
  const golden = world.cur.gold > 0.5;
  if (!isRiverView(wall) || (power <= 0 && !golden)) world.ship = null;
  else if (golden && (power <= 0 || now >= world.next.ship)) launchShip(world, place);
  if (!world.ship) return;
  // The speed is at least 18 pixels a second. From a width of 504 upwards the ship crosses the
  // window in 28 seconds, for example at 50 pixels a second for a width of 1400.
  world.ship.x = power > 0 ? world.ship.x + Math.max(18, width / 28) * dt : MOORING * width;
  if (world.ship.x <= width + 120) return;
  world.ship = null;
  world.next.ship = now + 6000;
}

function stepTram(world: CityLife, { wall, width, power }: CityPlace, dt: number, now: number): void {
  const { random, cur, next, tram } = world;
  if (!isRiverView(wall) || power <= 0 || cur.flood >= 0.3) world.tram = null;
  else if (tram) {
    tram.x += tram.v * tram.direction * dt;
    // The limit of 90 lies beyond the starting points, 70 pixels outside the window, so a new boat
    // is not removed at once.
    if (tram.x < -90 || tram.x > width + 90) world.tram = null;
  } else if (now >= next.tram) {
    const [x, direction] = random() < 0.5 ? [-70, 1] : [width + 70, -1];
    world.tram = { x, direction, v: randomBetween(random, 42, 58), lane: randomBetween(random, 0.25, 0.6) };
    // The pause counts from the departure. A boat that is still crossing holds back the next one,
    // because its branch is tested first.
    next.tram = now + randomBetween(random, 45_000, 90_000);
  }
}

function stepCars({ random, cars }: CityLife, { power }: CityPlace, dt: number): void {
  const count = power > 0 ? 6 : 3;
  while (cars.length < count) {
    const v = randomBetween(random, 0.05, 0.11) * (random() < 0.5 ? 1 : -1);
    cars.push({ place: random(), v, lane: randomBetween(random, 0.12, 0.42) });
  }
  cars.length = count;
  // Adding 1 keeps the remainder positive for departing cars: a car at 0.01 that moves back by
  // 0.02 continues at 0.99.
  for (const car of cars) car.place = (car.place + car.v * dt + 1) % 1;
}

function stepThunder(world: CityLife, { power }: CityPlace, dt: number): void {
  if (world.smoke !== null) world.smoke = world.smoke + dt < SMOKE_SECONDS ? world.smoke + dt : null;
  world.flash = Math.max(0, world.flash - 1.4 * dt);
  // Scaling the chance by `dt` makes the rate of strikes independent of the frame rate, at about
  // one in 8 seconds.
  if (world.cur.flood <= 0.5 || power <= 0 || world.random() >= 0.12 * dt) return;
  world.flash = 0.85;
  world.boltSeed = 1 + Math.floor(world.random() * 1_000_000);
}

/**
 * A bridge without a position takes the scheduled one at once. Otherwise each call covers 4% of
 * the remaining way, for example from 0 to 0.04 and then 0.0784. The last 0.002 are skipped,
 * because `getCityFrameRate` treats any fraction as movement and would keep the loop running.
 */
function stepBridge(world: CityLife, up: number): void {
  const left = up - (world.bridge ?? up);
  world.bridge = Math.abs(left) < 0.002 ? up : up - 0.96 * left;
}

/**
 * The steps draw from the same `world.random`, so another order or an additional call changes what
 * a seeded world produces.
 */
export function stepCityLife(world: CityLife, place: CityPlace, time: CityTime, dt: number, now: number): void {
  stepClouds(world, place, dt);
  stepGulls(world, place, time.alt, dt, now);
  stepRain(world, place, dt);
  stepSalute(world, place, dt, now);
  stepShip(world, place, dt, now);
  stepTram(world, place, dt, now);
  stepThunder(world, place, dt);
  if (place.wall === 'nevsky') stepCars(world, place, dt);
  if (place.wall === 'bridge') stepBridge(world, isBridgeRaised(time));
}
