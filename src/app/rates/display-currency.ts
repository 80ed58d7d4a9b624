import { engine } from '../../diary/engine';

/** The currency that the portfolio is shown in: always one of the chosen ones. */
export function displayCur(): string {
  const chosen = engine.get()?.settings.displayCur || 'USD';
  const list = engine.get() ? engine.curList() : ['USD'];
  return list.includes(chosen) ? chosen : (list[0] ?? 'USD');
}
