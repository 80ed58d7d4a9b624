/** A chart on which something runs isn't closed unasked: a replay's trades would be gone, or a bot would stop. */
import { T } from '../../../foundation/i18n';
import { confirmBeforeUnload } from '../../../foundation/reload';
import { askToConfirm } from '../../../foundation/ui/sheets/dialogs';

interface Closing {
  losses(): string[];
}

/** Every chart there is. */
const living = new Set<Closing>();

/** `close` runs at once when nothing is lost. */
export function confirmAndCloseCharts(charts: readonly Closing[], close: () => void): void {
  const lost = charts.flatMap((chart) => chart.losses());
  if (lost.length === 0) return close();
  void askToConfirm(T('Закрыть график?'), lost.join(' '), T('Закрыть'), true).then((sure) => sure && close());
}

/** Until the answered function is called, the browser asks before it leaves the page with something lost. */
export function warnBeforeUnload(chart: Closing): () => void {
  living.add(chart);
  return () => living.delete(chart);
}

if (typeof addEventListener === 'function')
  confirmBeforeUnload(() => [...living].some((chart) => chart.losses().length > 0));
