/** A scene's splash is a night: it has the dark look's inks in either look, no painted ground, and no bar. */
import { createSurface, type Surface } from '../stage/surfaces';
import './night-splash.css';

/** Puts a surface of the window's size behind the splash's words. */
export function nightSplash(host: HTMLElement, className: string): Surface {
  Object.assign(host.dataset, { skin: document.documentElement.dataset['skin'], theme: 'dark' });
  const surface = createSurface(innerWidth, innerHeight, 2);
  const box = Object.assign(document.createElement('div'), { className: `splash-scene ${className}` });
  box.append(surface.canvas);
  host.prepend(box);
  return surface;
}
