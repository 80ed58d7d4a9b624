/**
 * Draws the bull-and-bear theme. When the mood changes, the figures fade in or out. After that, only the slow movements
 * of `ambient.ts` continue.
 */
import { hasReachedTargets, moveTowardTargets } from '../stage/blend';
import type { MoodState, MoodPainter, Stage } from '../stage/painter';
import { createSlowMotion } from './ambient';
import { createDuel } from './duel';
import { createFigures } from './figures';
import { createSparks } from './sparks';
import { NO_FIGURES, planSparks, FIGURE_STRENGTHS } from './strengths';

export interface BullsPainter extends MoodPainter {
  ambient(): { on: boolean; frames: number };
}

/**
 * `show` only chooses the targets. `step` then moves `current` towards them, and `draw` shows
 * `current`; `still` jumps to the targets at once.
 */
export function paint(stage: Stage, moodState: MoodState<{ mood: boolean }>): BullsPainter {
  const figures = createFigures(stage);
  const sparks = createSparks(stage);
  const ambient = createSlowMotion(stage, figures.canvas, sparks);
  // A copy, because `current` is changed in place, while `NO_FIGURES` is a shared constant.
  const current = { ...NO_FIGURES };
  let targets = NO_FIGURES;
  let duel: ReturnType<typeof createDuel> | null = null;
  let frames = 0;

  function drawMood(): void {
    if (figures.draw(current)) frames++;
    // Direction and number come from the targets, so the new sparks are planned as soon as the
    // mood changes. Their opacity follows `current` and fades with the figures.
    sparks.update(planSparks(targets, moodState.power), current);
    sparks.layer.classList.toggle('pulse', current.bear > 0.5 && current.rage > 0.5 && !stage.reduced);
  }

  return {
    longestStep: 0.1,
    // The first case that applies wins: a moving duel needs 60, finished fades need 0, and a
    // running fade gets 30 from a power of 1.5 on, otherwise 20.
    rate: () => (duel?.moves() ? 60 : hasReachedTargets(current, targets) ? 0 : moodState.power >= 1.5 ? 30 : 20),
    step: (dt) => moveTowardTargets(current, targets, dt * (moodState.fast ? 2.4 : 1.2), 0.006),
    draw(now) {
      // Read before drawing, so that `wake` runs only if the slow motion was off when this frame
      // began.
      const rested = !ambient.on();
      drawMood();
      duel?.draw(now);
      if (rested) ambient.wake();
    },
    still() {
      Object.assign(current, targets);
      drawMood();
      duel?.still();
    },
    show() {
      // With the mood switched off, the targets are all zero, so the figures fade out through the
      // same steps as in a change of mood.
      targets = moodState.cfg().mood ? FIGURE_STRENGTHS[moodState.mood] : NO_FIGURES;
    },
    apply() {
      for (const layer of [figures.canvas, sparks.layer]) layer.classList.toggle('still', stage.reduced);
      if (stage.reduced) ambient.reset();
    },
    resize: figures.forget,
    splash(host) {
      // A splash screen without this element gets no duel, and a second call keeps the duel that
      // already exists.
      const slogan = host.querySelector('.splash-sub');
      // While the splash screen already fades out, its twenty pictures aren't loaded any more.
      if (slogan && !host.classList.contains('hide')) duel ??= createDuel(stage, slogan);
    },
    splashEnd() {
      duel = null;
    },
    remove: sparks.remove,
    state: () => ({ k: { ...current }, parts: sparks.plan()?.count ?? 0, stats: { ...ambient.stats, frames } }),
    ambient: () => ({ on: ambient.on(), frames: ambient.stats.frames }),
  };
}
