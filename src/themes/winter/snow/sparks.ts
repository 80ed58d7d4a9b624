/** Particles that live for about a second: the steam of a melting flake, stardust, the sparks of a gift. */
import { keepMatching } from '../../sky/air';
import { fillDisc, drawAt, type CanvasContext } from '../../stage/canvas';
import { randomBetween, pickRandom, FULL_TURN, type Random } from '../../stage/random';

export interface Speck {
  x: number;
  y: number;
  vx: number;
  vy: number;
  radius: number;
  /** How long the particle exists in all, and how long it has existed so far, in seconds. */
  life: number;
  age: number;
}

export interface Spark extends Speck {
  colour: string;
  gravity: number;
  /** Whether the spark is drawn as a turning cross instead of a disc. */
  star: boolean;
}

export interface Particles {
  puffs: Speck[];
  sparks: Spark[];
}

export function addSteam({ puffs, sparks }: Particles, random: Random, x: number, y: number): void {
  const between = (low: number, high: number): number => randomBetween(random, low, high);
  for (let made = 0; made < 3; made++) {
    const place = { x: x + between(-3, 3), y: y + between(-3, 2) };
    puffs.push({
      ...place,
      vx: between(-8, 8),
      vy: -between(12, 24),
      radius: between(2, 3.5),
      life: between(0.8, 1.2),
      age: 0,
    });
  }
  for (let made = 0; made < 6; made++) {
    const flight = { x, y, vx: between(-60, 60), vy: between(-70, 10), life: between(0.35, 0.6), age: 0 };
    sparks.push({ ...flight, radius: between(0.7, 1.4), colour: '#E6F6FF', gravity: 120, star: false });
  }
}

export function addSparks(sparks: Spark[], random: Random, x: number, y: number, colour: string, count: number): void {
  for (let made = 0; made < count; made++) {
    const [angle, speed] = [randomBetween(random, 0, FULL_TURN), randomBetween(random, 40, 140)];
    sparks.push({
      x,
      y,
      vx: speed * Math.cos(angle),
      vy: speed * Math.sin(angle) - 40,
      radius: randomBetween(random, 1, 2.2),
      life: randomBetween(random, 0.45, 0.9),
      age: 0,
      colour: pickRandom(random, [colour, '#FFE28A', '#FFFFFF', '#FF8FA3', '#9FE3FF']),
      gravity: 90,
      star: random() < 0.4,
    });
  }
}

/** Moves a particle. Returns whether it still exists. */
export function stepSpeck(speck: Omit<Speck, 'radius'>, gravity: number, dt: number): boolean {
  speck.vy += gravity * dt;
  speck.x += speck.vx * dt;
  speck.y += speck.vy * dt;
  return (speck.age += dt) <= speck.life;
}

export function stepParticles({ puffs, sparks }: Particles, dt: number): void {
  for (const puff of puffs) puff.radius += 5 * dt;
  keepMatching(puffs, (puff) => stepSpeck(puff, 0, dt));
  keepMatching(sparks, (spark) => stepSpeck(spark, spark.gravity, dt));
}

function cross(pen: CanvasContext, radius: number): void {
  pen.fillRect(-2 * radius, -0.35 * radius, 4 * radius, 0.7 * radius);
  pen.fillRect(-0.35 * radius, -2 * radius, 0.7 * radius, 4 * radius);
}

export function drawParticles(pen: CanvasContext, { puffs, sparks }: Particles, light: boolean): void {
  pen.fillStyle = light ? '#D6E6F6' : '#E8F3FF';
  for (const { x, y, radius, age, life } of puffs) {
    pen.globalAlpha = (light ? 0.14 : 0.2) * (1 - age / life);
    fillDisc(pen, x, y, radius);
  }
  for (const { x, y, radius, age, life, colour, star } of sparks) {
    pen.globalAlpha = Math.min(1, 1.4 * (1 - age / life));
    pen.fillStyle = colour;
    if (star) drawAt(pen, x, y, 6 * age, () => cross(pen, radius));
    else fillDisc(pen, x, y, radius);
  }
  pen.globalAlpha = 1;
}
