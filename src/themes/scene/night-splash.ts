/**
 * Prepares splash screens that show a night scene. They have the colours of dark mode even in light mode, and no
 * backdrop picture and no progress bar.
 */
import { createSurface, type Surface } from '../stage/surfaces';
import './night-splash.css';

/**
 * Gives the splash screen the colours of dark mode. This is done before the code of the night scene is loaded, so that
 * the text doesn't change its colour later.
 */
export function darkenSplash(host: HTMLElement): void {
  Object.assign(host.dataset, { skin: document.documentElement.dataset['skin'], theme: 'dark' });
}

/** Adds a canvas of the window's size behind the splash screen's text. */
export function addNightCanvas(host: HTMLElement, className: string): Surface {
  darkenSplash(host);
  const surface = createSurface(innerWidth, innerHeight, 2);
  const box = Object.assign(document.createElement('div'), { className: `splash-scene ${className}` });
  box.append(surface.canvas);
  host.prepend(box);
  return surface;
}
