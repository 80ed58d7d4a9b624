/** A scene's splash is a night: it has the dark look's inks in either look, no painted ground, and no bar. */
import { createSurface, type Surface } from '../stage/surfaces';
import './night-splash.css';

/** A theme's face calls it at once, so that the words don't change colour when the painter comes. */
export function darkenSplash(host: HTMLElement): void {
  Object.assign(host.dataset, { skin: document.documentElement.dataset['skin'], theme: 'dark' });
}

/** Puts a surface of the window's size behind the splash's words. */
export function nightSplash(host: HTMLElement, className: string): Surface {
  darkenSplash(host);
  const surface = createSurface(innerWidth, innerHeight, 2);
  const box = Object.assign(document.createElement('div'), { className: `splash-scene ${className}` });
  box.append(surface.canvas);
  host.prepend(box);
  return surface;
}
