/** Renders the drawings of reactions and starts their animations. */
import { html, type Markup } from '../../foundation/text/markup';
import type { ReactionKind } from '../rules/records';
import { inject } from './light';
import { SHAPES } from './shapes';
import './motions.css';

const PLAY_MS = 1400;
const playing = new WeakMap<Element, ReturnType<typeof setTimeout>>();

/** The names of all reactions in the order in which they are offered. */
export const KINDS = Object.keys(SHAPES) as ReactionKind[];

export const isKind = (kind: string): kind is ReactionKind => Object.hasOwn(SHAPES, kind);

/** Renders the drawing of a reaction. It fills the element that contains it. */
export function svg(kind: string, { cls = '' } = {}): Markup | null {
  if (!isKind(kind)) return null;
  inject();
  return html`<svg class="rx3d rx-${kind} ${cls}" viewBox="0 0 64 64" aria-hidden="true" focusable="false">${SHAPES[kind]}</svg>`;
}

/** Plays the animation of the given drawing, or of the first drawing inside the element. */
export function play(element: Element | null | undefined): void {
  const drawing = element?.matches('.rx3d') ? element : element?.querySelector('.rx3d');
  if (!drawing) return;
  drawing.classList.remove('play');
  // Reading the layout ends an animation that is still running, so that it starts again.
  drawing.getBoundingClientRect();
  drawing.classList.add('play');
  clearTimeout(playing.get(drawing));
  playing.set(
    drawing,
    setTimeout(() => drawing.classList.remove('play'), PLAY_MS),
  );
}
