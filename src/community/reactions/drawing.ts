/** A reaction as markup, and the start of its motion. */
import { html, type Markup } from '../../foundation/text/markup';
import type { ReactionKind } from '../rules/records';
import { inject } from './light';
import { SHAPES } from './shapes';
import './motions.css';

const PLAY_MS = 1400;
const playing = new WeakMap<Element, ReturnType<typeof setTimeout>>();

export const KINDS = Object.keys(SHAPES) as ReactionKind[];

export const isKind = (kind: string): kind is ReactionKind => Object.hasOwn(SHAPES, kind);

/** It takes the size of its place. */
export function svg(kind: string, { cls = '' } = {}): Markup | null {
  if (!isKind(kind)) return null;
  inject();
  return html`<svg class="rx3d rx-${kind} ${cls}" viewBox="0 0 64 64" aria-hidden="true" focusable="false">${SHAPES[kind]}</svg>`;
}

/** The drawing that is the element, or the first inside it. */
export function play(element: Element | null | undefined): void {
  const drawing = element?.matches('.rx3d') ? element : element?.querySelector('.rx3d');
  if (!drawing) return;
  drawing.classList.remove('play');
  // Measuring ends a motion that still runs, so that it begins afresh.
  drawing.getBoundingClientRect();
  drawing.classList.add('play');
  clearTimeout(playing.get(drawing));
  playing.set(
    drawing,
    setTimeout(() => drawing.classList.remove('play'), PLAY_MS),
  );
}
