/**
 * The animation after a user has chosen a reaction: a large copy of its drawing appears over the chip, with sparks and
 * small copies, and shrinks back into the chip.
 */
import { html, type Markup } from '../../foundation/text/markup';
import { el } from '../../foundation/ui/elements';
import type { ReactionKind } from '../rules/records';
import { isKind, play, svg } from './drawing';
import './burst.css';
import { prefersReducedMotion } from '../../foundation/ui/motion/reduced-motion';

const LASTS_MS = 1250;
const SPARKS = 12;
const SPARK: Readonly<Record<ReactionKind, string>> = {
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

const upTo = (most: number): number => Math.random() * most;
const px = (length: number): string => `${length.toFixed(1)}px`;

function spark(kind: ReactionKind, i: number): Markup {
  const angle = (i / SPARKS) * 2 * Math.PI + upTo(0.4);
  const distance = 38 + upTo(30);
  const [x, y] = [px(Math.cos(angle) * distance), px(Math.sin(angle) * distance)];
  const color = i % 4 === 1 ? '#FFFFFF' : SPARK[kind];
  const delay = Math.round(180 + upTo(90));
  return html`<i class="rx-spark ${i % 3 === 0 && 'diamond'}" style="--x:${x};--y:${y};--size:${px(4 + upTo(5))};color:${color};animation-delay:${delay}ms"></i>`;
}

function smallCopy(kind: ReactionKind, j: number): Markup {
  const angle = -Math.PI / 2 + (j - 1) * 0.9 + upTo(0.3) - 0.15;
  const [x, y] = [px(Math.cos(angle) * 54), px(Math.sin(angle) * 54 - 10)];
  return html`<i class="rx-small" style="--x:${x};--y:${y};animation-delay:${220 + 60 * j}ms">${svg(kind)}</i>`;
}

/** `findTarget` finds the chip if it was drawn again during the animation. */
export function burst(target: Element | null | undefined, kind: string, findTarget?: () => Element | null): void {
  if (!target || !isKind(kind) || prefersReducedMotion()) return play(target);
  const { left, top, width, height } = target.getBoundingClientRect();
  if (width === 0) return;
  const [x, y] = [px(left + Math.min(width, 30) / 2 + 4), px(top + height / 2)];
  const sparks = Array.from({ length: SPARKS }, (_, i) => spark(kind, i));
  const copies = [0, 1, 2].map((j) => smallCopy(kind, j));
  const layer = el(
    html`<div class="rx-burst" style="left:${x};top:${y}">${sparks}${copies}<i class="rx-big">${svg(kind, { cls: 'play' })}</i></div>`,
  );
  document.body.append(layer);
  setTimeout(() => {
    layer.remove();
    play(target.isConnected ? target : findTarget?.());
  }, LASTS_MS);
}
