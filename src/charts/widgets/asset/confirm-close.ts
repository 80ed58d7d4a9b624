/**
 * Asks the user for confirmation before a chart is closed if something would be lost, such as the trades of a replay or
 * a running bot.
 */
import { T } from '../../../foundation/i18n';
import { confirmBeforeUnload } from '../../../foundation/reload';
import { askToConfirm } from '../../../foundation/ui/sheets/dialogs';

interface ClosableChart {
  losses(): string[];
}

/** All charts that haven't been destroyed, including those that aren't on the page at the moment. */
const openCharts = new Set<ClosableChart>();

/** Calls `close` at once if nothing would be lost, and otherwise after the user has confirmed. */
export function confirmAndCloseCharts(charts: readonly ClosableChart[], close: () => void): void {
  const losses = charts.flatMap((chart) => chart.losses());
  if (losses.length === 0) return close();
  void askToConfirm(T('Закрыть график?'), losses.join(' '), T('Закрыть'), true).then((sure) => sure && close());
}

/**
 * Makes the browser ask for confirmation before the user leaves the page, if something in the chart would be lost, such
 * as the trades of a replay. Returns a function that turns this off for the chart.
 */
export function warnBeforeUnload(chart: ClosableChart): () => void {
  openCharts.add(chart);
  return () => openCharts.delete(chart);
}

if (typeof addEventListener === 'function')
  confirmBeforeUnload(() => [...openCharts].some((chart) => chart.losses().length > 0));
