import { engine } from '../../diary/engine';

/**
 * The currency in which amounts are shown. If the stored choice isn't among the selected currencies any more, this is
 * the first of them. While no diary is open, this is the dollar.
 */
export function getDisplayCurrency(): string {
  const chosen = engine.get()?.settings.displayCur || 'USD';
  const list = engine.get() ? engine.curList() : ['USD'];
  return list.includes(chosen) ? chosen : (list[0] ?? 'USD');
}
