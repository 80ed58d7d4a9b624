/**
 * Two layers of sparks that drift behind the page. The picture of each layer is twice as high as the window, and its
 * two halves are equal. So the picture is painted once and then only moved.
 */
import { html } from '../../foundation/text/markup';
import { createElementFromMarkup } from '../../foundation/ui/elements';
import { randomBetween } from '../stage/random';
import type { Stage } from '../stage/painter';
import { createSurface } from '../stage/surfaces';
import type { Direction, SparkPlan, FigureStrengths } from './strengths';

/**
 * `share` divides the sparks between the layers: of 90 sparks, 54 are far and 36 near. The near
 * ones are larger and more opaque.
 */
const FIELDS = [
  { depth: 'far', share: 0.6, radius: [1, 1.9], opacity: [0.38, 0.68] },
  { depth: 'near', share: 0.4, radius: [1.5, 2.6], opacity: [0.6, 0.9] },
] as const;

/**
 * `share` is the probability that a spark gets the colour `some` instead of `rest`. The strings
 * hold only the three components, which `paint` puts into `rgb()`.
 */
const COLOURS: Record<Exclude<Direction, 'none'>, readonly [share: number, some: string, rest: string]> = {
  up: [0.3, '190, 225, 255', '80, 150, 255'],
  down: [0.3, '255, 200, 170', '255, 70, 85'],
  calm: [0.5, '120, 170, 255', '255, 120, 130'],
};

/** How long the old sparks fade out before sparks with another direction appear. */
const SWAP_MS = 650;

export function createSparks(stage: Stage) {
  const layer = stage.layer(createElementFromMarkup(html`<div id="bull-back"></div>`));
  const fields = FIELDS.map((kind) => {
    const element = createElementFromMarkup(html`<div class="bs-l ${kind.depth}"></div>`);
    const surface = createSurface(0, 0, 1.25);
    element.append(surface.canvas);
    return { ...kind, element, surface };
  });
  const pulse = createElementFromMarkup(html`<div class="bs-pulse"></div>`);
  layer.append(...fields.map(({ element }) => element), pulse);
  // What the canvases show now. It is null until the first paint, which therefore needs no fade.
  let painted: { signature: string; plan: SparkPlan } | null = null;
  let swapping = false;

  function paint(field: (typeof fields)[number], { direction, count }: SparkPlan): void {
    const { width, height } = stage;
    const { ctx } = field.surface;
    field.surface.resize(width, 2 * height);
    if (direction === 'none') return;
    const [share, some, rest] = COLOURS[direction];
    const { random } = Math;
    for (let n = Math.round(field.share * count); n > 0; n--) {
      const [x, top] = [
        randomBetween(random, 0, width),
        randomBetween(random, direction === 'calm' ? 0.3 * height : 0, height),
      ];
      const radius = randomBetween(random, field.radius[0], field.radius[1]);
      const opacity = randomBetween(random, field.opacity[0], field.opacity[1]) * (stage.light ? 0.7 : 1);
      ctx.fillStyle = `rgb(${random() < share ? some : rest})`;
      // Each spark is drawn twice, exactly one window height apart. This makes the halves equal,
      // so the moving picture can jump back by that height unnoticed. All random values must be
      // chosen before this loop.
      for (const y of [top, top + height]) {
        // Set again for each copy, because the tail of the first copy leaves a quarter of the
        // opacity behind.
        ctx.globalAlpha = opacity;
        ctx.beginPath();
        ctx.arc(x, y, radius, 0, 2 * Math.PI);
        ctx.fill();
        if (field.depth === 'far' || direction === 'calm') continue;
        ctx.globalAlpha = 0.25 * opacity;
        // The tail lies behind the movement: below a rising spark and, through the negative
        // height, above a falling one. A radius of 2 gives a tail of 10 pixels.
        ctx.fillRect(x - 0.6, y, 1.2, (direction === 'up' ? 5 : -5) * radius);
      }
    }
  }

  // Hides the old sparks but paints nothing. The `kick` after the pause asks for another frame,
  // and the `update` in that frame paints the new plan.
  function fadeForSwap(): void {
    layer.style.opacity = '0';
    swapping = true;
    stage.later(() => {
      swapping = false;
      stage.kick();
    }, SWAP_MS);
  }

  function update(plan: SparkPlan, k: FigureStrengths): void {
    // During the pause, the last lines of this function would make the old sparks visible again.
    // With reduced motion there is no fade to protect.
    if (swapping && !stage.reduced) return;
    const signature = [stage.width, stage.height, stage.light, plan.direction, plan.rage, plan.count].join();
    if (signature !== painted?.signature) {
      const turns = painted && painted.plan.direction !== plan.direction;
      // After the fade the opacity is 0, so this test fails the second time and the painting goes
      // ahead. A change of number or size alone repaints without a fade.
      if (turns && !stage.reduced && Number(layer.style.opacity) > 0.05) return fadeForSwap();
      painted = { signature, plan };
      for (const field of fields) paint(field, plan);
      layer.dataset['dir'] = plan.direction;
      layer.classList.toggle('rage', plan.rage);
    }
    // The sum can exceed 1 and is capped: a bull of 1 gives 1.25 and so 1. Full calm gives 1.25 ×
    // 0.8 = 1.
    const opacity = plan.direction === 'none' ? 0 : Math.min(1, 1.25 * (k.bull + k.bear + 0.8 * k.calm));
    layer.style.opacity = opacity.toFixed(2);
  }

  function remove(): void {
    for (const { surface } of fields) surface.resize(0, 0);
  }

  return { layer, fields, pulse, update, remove, plan: () => painted?.plan ?? null };
}

export type Sparks = ReturnType<typeof createSparks>;
