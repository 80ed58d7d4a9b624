/** Which main tabs there are now. */
import { engine } from '../../diary/engine';
import { views } from '../views';
import { NAV } from './pages';

export function categoriesOn(): boolean {
  return engine.get()?.settings.useCats !== false;
}

export function tabVisible(view: string): boolean {
  return view !== 'portfolio' || categoriesOn();
}

/** A tab whose screen isn't part of the build doesn't appear. */
export function tabs(): (typeof NAV)[number][] {
  return NAV.filter(([id]) => views[id] && tabVisible(id));
}
