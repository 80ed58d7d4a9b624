/**
 * The animation after a user has chosen a reaction: a large copy of its drawing appears over the chip, with sparks and
 * small copies, and shrinks back into the chip.
 */
import { html, type Markup } from '../../foundation/text/markup';
import { createElementFromMarkup } from '../../foundation/ui/elements';
import type { ReactionKind } from '../rules/records';
import { isReactionKind, playReactionDrawing, renderReactionDrawing } from './reaction-drawing';
import './burst.css';
import { prefersReducedMotion } from '../../foundation/ui/motion/reduced-motion';

/**
 * In milliseconds. The chip's own drawing starts to play only when this time is over.
 */
const DURATION = 1250;
const SPARK_COUNT = 12;
/**
 * The `Record` type makes the compiler demand a colour for every new reaction kind.
 */
const SPARK_COLORS: Readonly<Record<ReactionKind, string>> = {
  up: '#FFC425',
  down: '#F59A0B',
  like: '#FF3B5C',
  fire: '#FF8A00',
  laugh: '#62C6FF',
  wow: '#FFD84A',
  sad: '#62C6FF',
  rocket: '#FF6A00',
  poop: '#A2643A',
  clown: '#FF3B5C',
  bull: '#F2C14E',
  bear: '#AE7041',
};

const getRandomUpTo = (most: number): number => Math.random() * most;
const toPixels = (length: number): string => `${length.toFixed(1)}px`;

function renderSpark(kind: ReactionKind, i: number): Markup {
  // Twelve sparks are about 0.52 radians apart. The random turn stays below 0.4, so no spark
  // overtakes the next one and the circle has no large gap.
  const angle = (i / SPARK_COUNT) * 2 * Math.PI + getRandomUpTo(0.4);
  const distance = 38 + getRandomUpTo(30);
  const [x, y] = [toPixels(Math.cos(angle) * distance), toPixels(Math.sin(angle) * distance)];
  // Sparks 1, 5 and 9 are white. Every third one from 0 is a diamond, so spark 9 is both.
  const color = i % 4 === 1 ? '#FFFFFF' : SPARK_COLORS[kind];
  const delay = Math.round(180 + getRandomUpTo(90));
  return html`<i class="rx-spark ${i % 3 === 0 && 'diamond'}" style="--x:${x};--y:${y};--size:${toPixels(4 + getRandomUpTo(5))};color:${color};animation-delay:${delay}ms"></i>`;
}

function renderSmallCopy(kind: ReactionKind, j: number): Markup {
  // The three copies fan out around straight up, which is a negative angle because y grows
  // downwards on the screen. They are 0.9 radians apart, each shifted by at most 0.15. Without
  // that shift the middle one ends at x 0 and y −64.
  const angle = -Math.PI / 2 + (j - 1) * 0.9 + getRandomUpTo(0.3) - 0.15;
  const [x, y] = [toPixels(Math.cos(angle) * 54), toPixels(Math.sin(angle) * 54 - 10)];
  return html`<i class="rx-small" style="--x:${x};--y:${y};animation-delay:${220 + 60 * j}ms">${renderReactionDrawing(kind)}</i>`;
}

/**
 * Plays the animation of the reaction `kind` at its button `target`. If the buttons are drawn again during the
 * animation, `findTarget` returns the new button.
 */
export function playReactionBurst(
  target: Element | null | undefined,
  kind: string,
  findTarget?: () => Element | null,
): void {
  // For an unknown kind or reduced motion only the button's own drawing is played. Without a
  // target this call does nothing.
  if (!target || !isReactionKind(kind) || prefersReducedMotion()) return playReactionDrawing(target);
  const { left, top, width, height } = target.getBoundingClientRect();
  // A button without a width isn't laid out, so there is no place for the animation.
  if (width === 0) return;
  // The drawing stands at the start of the chip, before the count, so at most 30 pixels of the
  // width are used. A chip at 100 that is 48 wide gives 100 + 15 + 4 = 119.
  const [x, y] = [toPixels(left + Math.min(width, 30) / 2 + 4), toPixels(top + height / 2)];
  const sparks = Array.from({ length: SPARK_COUNT }, (_, i) => renderSpark(kind, i));
  const copies = [0, 1, 2].map((j) => renderSmallCopy(kind, j));
  const layer = createElementFromMarkup(
    html`<div class="rx-burst" style="left:${x};top:${y}">${sparks}${copies}<i class="rx-big">${renderReactionDrawing(kind, { cls: 'play' })}</i></div>`,
  );
  document.body.append(layer);
  setTimeout(() => {
    layer.remove();
    // An element that has left the page can't show the animation, so the button is looked up
    // again. If there is none, nothing is played.
    playReactionDrawing(target.isConnected ? target : findTarget?.());
  }, DURATION);
}
