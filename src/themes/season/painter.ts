/** One surface for both seasons; a touch anywhere is a gust. */
import type { Painter, Stage } from '../stage/painter';
import { type Air, stepGust } from './particles';
import { spring, summer } from './scenes';

export function paint(stage: Stage, isSummer: () => boolean): Painter {
  const surface = stage.surface('fx-season', 1.5);
  const air: Air = { width: stage.width, height: stage.height, gust: null, random: Math.random };
  let season = isSummer() ? summer : spring;
  let scene = season(air);

  function draw(now: number): void {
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
      season = isSummer() ? summer : spring;
      if (season !== before) scene = season(air);
    },
    pointer(x, y) {
      air.gust = { x, y, strength: 1 };
      return true;
    },
    state: () => ({ parts: scene.count }),
  };
}
