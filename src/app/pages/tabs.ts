/** The main tabs that are visible now. */
import { engine } from '../../diary/engine';
import { NAV } from './pages';

/** Whether the portfolio is divided into categories. */
export function categoriesOn(): boolean {
  return engine.get()?.settings.useCats !== false;
}

/** Whether the page's tab is shown. The portfolio's tab is hidden if the user has switched off categories. */
export function tabVisible(view: string): boolean {
  return view !== 'portfolio' || categoriesOn();
}

export function tabs(): (typeof NAV)[number][] {
  return NAV.filter(([id]) => tabVisible(id));
}
