/**
 * The slow movements of the bull-and-bear theme, all in one loop: sparks drift and twinkle, the figures breathe, and in
 * a crash the window's edges pulse red.
 */
import { hasNoGraphicsCard } from '../../foundation/ui/motion/gpu';
import type { Stage } from '../stage/painter';
import type { Sparks } from './sparks';

const RATE = 15;
const PULSE_DELAY = 0.8;
const PULSE_CYCLE = 5.6;

/** Returns a value that rises smoothly from 0 to 1 and falls back to 0 while `turns` grows by 1. */
const swell = (turns: number): number => 0.5 - 0.5 * Math.cos(2 * Math.PI * turns);
const easeOut = (x: number): number => 1 - (1 - x) ** 2;

function flash(seconds: number): number {
  const phase = (seconds % PULSE_CYCLE) / PULSE_CYCLE;
  if (phase < 0 || phase >= 0.32) return 0;
  return phase < 0.07 ? easeOut(phase / 0.07) : 1 - easeOut((phase - 0.07) / 0.25);
}

export function createSlowMotion(stage: Stage, figures: HTMLElement, sparks: Sparks) {
  const drift = { far: 0, near: 0 };
  const stats = { frames: 0, pulses: 0 };
  let seconds = 0;
  let breath = 0;
  let pulseClock = -PULSE_DELAY;

  const moves = (): boolean => (sparks.plan()?.direction ?? 'none') !== 'none';

  function step(dt: number): void {
    stats.frames++;
    seconds += dt;
    breath = (breath + dt / (figures.classList.contains('rage') ? 2.3 : 3.9)) % 1;
    for (const { depth } of sparks.fields)
      drift[depth] = (drift[depth] + (dt * (sparks.plan()?.speed[depth] ?? 0)) / stage.height) % 1;
    const cycle = Math.floor(pulseClock / PULSE_CYCLE);
    pulseClock = sparks.layer.classList.contains('pulse') ? pulseClock + dt : -PULSE_DELAY;
    if (Math.floor(pulseClock / PULSE_CYCLE) > cycle) stats.pulses++;
  }

  function draw(): void {
    const falling = sparks.plan()?.direction === 'down';
    const twinkle = { far: 0.55 + 0.45 * swell(seconds / 6.8), near: 1 - 0.45 * swell(seconds / 5.2) };
    for (const { depth, element, surface } of sparks.fields) {
      // The shift is rounded to whole pixels, because the browser would have to smooth a layer between two pixels anew
      // in every frame.
      const shift = Math.round(stage.height * (falling ? 1 - drift[depth] : drift[depth]));
      element.style.transform = `translateY(${-shift}px)`;
      surface.canvas.style.opacity = twinkle[depth].toFixed(3);
    }
    figures.style.transform = `scale(${(1 + 0.012 * swell(breath)).toFixed(5)})`;
    sparks.pulse.style.opacity = flash(pulseClock).toFixed(3);
  }

  /** Removes the inline styles that the animation has set, so that only the style sheet applies again. */
  function reset(): void {
    const moved = sparks.fields.flatMap(({ element, surface }) => [element, surface.canvas]);
    for (const element of [figures, sparks.pulse, ...moved]) element.removeAttribute('style');
  }

  const motion = { rate: () => (moves() ? RATE : 0), step, draw, longestStep: 0.25 };
  // With a weak graphics chip, neither the sparks nor the figures are animated.
  const loop = hasNoGraphicsCard ? null : stage.loop(motion, { key: 'ambient', maxRateWhileScrolling: 10 });

  return { stats, reset, wake: () => loop?.kick(), on: () => loop !== null && moves() && !stage.reduced };
}
