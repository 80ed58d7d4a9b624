/** Draws the themes spring and summer on one canvas. A touch anywhere starts a gust of wind. */
import { measurePage, PHONE_WIDTH, type WindowPoint } from '../sky/page-outlines';
import type { Painter, Stage } from '../stage/painter';
import { type ParticleAir, stepGust } from './particles';
import { createSpringScene, createSummerScene } from './scenes';

const MEASURE_MS = 1000;
const OVER_THE_SEA = 46;

/**
 * Returns the sun's position, low over the sea. In wide windows the sun is above its reflection in the backdrop
 * picture; on a phone it is in the middle, where no pane covers it.
 */
function placeOfSun(): WindowPoint {
  const { width, horizon, motif } = measurePage();
  return { x: width < PHONE_WIDTH ? 0.5 * width : motif, y: horizon - OVER_THE_SEA };
}

export function paint(stage: Stage, isSummer: () => boolean): Painter {
  const surface = stage.surface('fx-season', 1.5);
  const air: ParticleAir = {
    width: stage.width,
    height: stage.height,
    gust: null,
    random: Math.random,
    sun: placeOfSun(),
  };
  let season = isSummer() ? createSummerScene : createSpringScene;
  let scene = season(air);
  let measuredAt = -Infinity;
  function sunMoves(): boolean {
    const { x, y } = placeOfSun();
    return x !== air.sun.x || y !== air.sun.y;
  }
  // The page stores the position of the horizon in the root element's style. The position can change after a still
  // picture was drawn.
  const horizon = new MutationObserver(() => stage.reduced && sunMoves() && stage.kick());
  horizon.observe(document.documentElement, { attributeFilter: ['style'] });

  function draw(now: number): void {
    if (now - measuredAt >= MEASURE_MS || stage.reduced) {
      measuredAt = now;
      air.sun = placeOfSun();
    }
    surface.clear();
    scene.draw(surface.ctx, stage.light, now / 1000);
  }

  return {
    longestStep: 0.12,
    rate: () => scene.rate,
    step(dt, now) {
      stepGust(air, dt);
      scene.step(dt, now / 1000);
    },
    draw,
    still: draw,
    resize() {
      scene = season(Object.assign(air, { width: stage.width, height: stage.height }));
    },
    apply() {
      const before = season;
      season = isSummer() ? createSummerScene : createSpringScene;
      if (season !== before) scene = season(air);
    },
    pointer(x, y) {
      air.gust = { x, y, strength: 1 };
      return true;
    },
    remove: () => horizon.disconnect(),
    state: () => ({ parts: scene.count }),
  };
}
