import { engine } from '../../diary/engine';

/** The currency in which amounts are shown. It is always one of the currencies that the user has selected. */
export function displayCur(): string {
  const chosen = engine.get()?.settings.displayCur || 'USD';
  const list = engine.get() ? engine.curList() : ['USD'];
  return list.includes(chosen) ? chosen : (list[0] ?? 'USD');
}
