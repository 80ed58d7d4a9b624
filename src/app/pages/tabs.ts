/** The main tabs that are visible now. */
import { engine } from '../../diary/engine';
import { MAIN_TABS } from './pages';

/** Whether the portfolio is divided into categories. */
export function areCategoriesEnabled(): boolean {
  return engine.get()?.settings.useCats !== false;
}

/** Whether the page's tab is shown. The portfolio's tab is hidden if the user has switched off categories. */
export function isMainTabVisible(view: string): boolean {
  return view !== 'portfolio' || areCategoriesEnabled();
}

export function listVisibleTabs(): (typeof MAIN_TABS)[number][] {
  return MAIN_TABS.filter(([id]) => isMainTabVisible(id));
}
