/**
 * Renders all posts or replies of a list for two frames, even outside the window, so that the browser remembers their
 * heights. The scroll position would otherwise jump as soon as a height is known.
 */
export function measureCards(list: HTMLElement): void {
  list.classList.add('v-new');
  requestAnimationFrame(() => requestAnimationFrame(() => list.classList.remove('v-new')));
}
