import { html, type Markup } from '../../foundation/text/markup';
import type { ReactionKind } from '../rules/records';
import { insertReactionGradients } from './gradients';
import { REACTION_SHAPES } from './reaction-shapes';
import './motions.css';

const ANIMATION_DURATION = 1400;
const animationTimers = new WeakMap<Element, ReturnType<typeof setTimeout>>();

/** The names of all reactions in the order in which they are offered. */
export const REACTION_KINDS = Object.keys(REACTION_SHAPES) as ReactionKind[];

export const isReactionKind = (kind: string): kind is ReactionKind => Object.hasOwn(REACTION_SHAPES, kind);

/**
 * Renders the drawing of a reaction, which fills the element that contains it. Returns null for an unknown reaction.
 */
export function renderReactionDrawing(kind: string, { cls = '' } = {}): Markup | null {
  if (!isReactionKind(kind)) return null;
  insertReactionGradients();
  return html`<svg class="rx3d rx-${kind} ${cls}" viewBox="0 0 64 64" aria-hidden="true" focusable="false">${REACTION_SHAPES[kind]}</svg>`;
}

/** Plays the animation of the given drawing, or of the first drawing inside the element. */
export function playReactionDrawing(element: Element | null | undefined): void {
  const drawing = element?.matches('.rx3d') ? element : element?.querySelector('.rx3d');
  if (!drawing) return;
  drawing.classList.remove('play');
  // Reading the layout ends an animation that is still running, so that it starts again.
  drawing.getBoundingClientRect();
  drawing.classList.add('play');
  clearTimeout(animationTimers.get(drawing));
  animationTimers.set(
    drawing,
    setTimeout(() => drawing.classList.remove('play'), ANIMATION_DURATION),
  );
}
