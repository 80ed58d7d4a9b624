/** The animated scenes of spring and summer. They are created again when the window's size changes. */
import { type ParticleAir, createMote, createPetal, getParticleCount, stepMote, stepPetal } from './particles';

/**
 * An animated scene with its frame rate (`rate`) and the number of its petals or specks of light (`count`). `dt` and
 * `t` are in seconds.
 */
export interface SeasonScene {
  rate: number;
  count: number;
  step(dt: number, t: number): void;
  draw(ctx: CanvasRenderingContext2D, light: boolean, t: number): void;
}

/**
 * Each colour is a bare list of red, green and blue, so that `shaded` can give it a different
 * opacity at each stop.
 */
const PETAL_INKS = {
  light: { top: '255, 150, 190', base: '230, 90, 140', strength: 0.75 },
  dark: { top: '255, 170, 205', base: '255, 120, 170', strength: 0.62 },
};
const SUN_INKS = {
  light: { sun: '255, 190, 60', mote: '240, 150, 30', strength: 0.5 },
  dark: { sun: '255, 200, 90', mote: '255, 225, 140', strength: 0.7 },
};
const RAYS = 9;
/** The radius of the sun's disc with the glow around it, in pixels. */
const DISC = 44;
const CORE = '255, 244, 206';

/**
 * Adds the stops to the gradient it is given and returns that same object, so that a caller can
 * create, fill and assign it in one expression.
 */
function shaded(gradient: CanvasGradient, ...stops: (readonly [at: number, rgb: string, alpha: number])[]) {
  for (const [at, rgb, alpha] of stops) gradient.addColorStop(at, `rgba(${rgb}, ${alpha})`);
  return gradient;
}

/** Fills a petal of size 1: pointed at its base, with a notch in its broad end. */
function fillPetal(ctx: CanvasRenderingContext2D): void {
  ctx.beginPath();
  ctx.moveTo(0, 1);
  ctx.bezierCurveTo(0.8, 0.3, 0.8, -0.7, 0.25, -1);
  ctx.lineTo(0, -0.72);
  ctx.lineTo(-0.25, -1);
  ctx.bezierCurveTo(-0.8, -0.7, -0.8, 0.3, 0, 1);
  ctx.fill();
}

export function createSpringScene(air: ParticleAir): SeasonScene {
  // The number of petals stays fixed for the scene's life, because a petal that leaves the window
  // is reset in place. A window of 800 × 600 gives 480,000 / 42,000 ≈ 11, which is raised to the
  // minimum of 12.
  const petals = Array.from({ length: getParticleCount(air) }, () => createPetal(air, 'anywhere'));
  return {
    rate: 30,
    count: petals.length,
    step(dt, t) {
      for (const petal of petals) stepPetal(petal, air, dt, t);
    },
    draw(ctx, light) {
      const { top, base, strength } = PETAL_INKS[light ? 'light' : 'dark'];
      // A gradient follows the transform in force when it fills, so these two, in the coordinates
      // of a petal of size 1, serve every petal of the frame. `share` weakens only the base: in
      // light mode the back ends at 0.8 × 0.75 = 0.6.
      const side = (share: number) =>
        shaded(ctx.createLinearGradient(0, -1, 0, 1), [0, top, strength], [1, base, share * strength]);
      const [face, back] = [side(1), side(0.8)];
      for (const { x, y, size, angle, flip } of petals) {
        ctx.save();
        ctx.translate(x, y);
        ctx.rotate(angle);
        // The width shrinks as the petal turns about its long axis, down to 0.35 of the full size
        // when it is edge-on (`flip` = π/2), so it never vanishes.
        ctx.scale(size * (0.35 + 0.65 * Math.abs(Math.cos(flip))), size);
        ctx.fillStyle = Math.cos(flip) > 0 ? face : back;
        fillPetal(ctx);
        ctx.restore();
      }
    },
  };
}

function drawSun(
  ctx: CanvasRenderingContext2D,
  { width, height, sun: place }: ParticleAir,
  light: boolean,
  t: number,
): void {
  const { sun, strength } = SUN_INKS[light ? 'light' : 'dark'];
  const reach = 0.55 * Math.max(width, height);
  const ray = 0.9 * reach;
  ctx.save();
  ctx.translate(place.x, place.y);
  const glow = ctx.createRadialGradient(0, 0, 0, 0, 0, reach);
  ctx.fillStyle = shaded(glow, [0, sun, 0.22 * strength], [0.25, sun, 0.08 * strength], [1, sun, 0]);
  ctx.fillRect(-reach, -reach, 2 * reach, 2 * reach);
  ctx.rotate(0.02 * t);
  ctx.fillStyle = shaded(ctx.createLinearGradient(0, 0, ray, 0), [0, sun, 0.07 * strength], [1, sun, 0]);
  for (let n = 0; n < RAYS; n++) {
    // The rotations add up: nine steps of 40° make one full turn. The gradient turns with them, so
    // a single one along the x axis serves all rays.
    ctx.rotate((2 * Math.PI) / RAYS);
    ctx.beginPath();
    ctx.moveTo(0, 0);
    ctx.lineTo(ray, -0.05 * reach);
    ctx.lineTo(ray, 0.05 * reach);
    ctx.fill();
  }
  const disc = ctx.createRadialGradient(0, 0, 0, 0, 0, DISC);
  ctx.fillStyle = shaded(disc, [0, CORE, 0.95], [0.42, CORE, 0.9], [0.52, sun, 0.5], [1, sun, 0]);
  ctx.fillRect(-DISC, -DISC, 2 * DISC, 2 * DISC);
  ctx.restore();
}

export function createSummerScene(air: ParticleAir): SeasonScene {
  const motes = Array.from({ length: getParticleCount(air) }, () => createMote(air, 'anywhere'));
  return {
    rate: 20,
    count: motes.length,
    step(dt, t) {
      for (const mote of motes) stepMote(mote, air, dt, t);
    },
    draw(ctx, light, t) {
      drawSun(ctx, air, light, t);
      const { mote, strength } = SUN_INKS[light ? 'light' : 'dark'];
      const gust = air.gust?.strength ?? 0;
      ctx.fillStyle = `rgb(${mote})`;
      for (const { x, y, radius, twinkle, phase } of motes) {
        const glitter = 0.35 + 0.65 * (0.5 + 0.5 * Math.sin(t * twinkle + phase));
        // The limit is needed because a canvas ignores a `globalAlpha` above 1 and would keep the
        // previous value. In dark mode a fresh gust can give 1 × 0.7 × 1.8 = 1.26.
        ctx.globalAlpha = Math.min(1, glitter * strength * (1 + 0.8 * gust));
        ctx.beginPath();
        ctx.arc(x, y, radius * (1 + 0.5 * gust), 0, 2 * Math.PI);
        ctx.fill();
      }
      ctx.globalAlpha = 1;
    },
  };
}
