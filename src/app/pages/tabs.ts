/** Which main tabs there are now. */
import { engine } from '../../diary/engine';
import { NAV } from './pages';

export function categoriesOn(): boolean {
  return engine.get()?.settings.useCats !== false;
}

export function tabVisible(view: string): boolean {
  return view !== 'portfolio' || categoriesOn();
}

export function tabs(): (typeof NAV)[number][] {
  return NAV.filter(([id]) => tabVisible(id));
}
