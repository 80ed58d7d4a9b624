/** Of all charts on the page one hears the keys: the one that was made, pressed or given a tool last. */
import type { ChartKit } from './kit';

let last: ChartKit | null = null;

export function setActive(kit: ChartKit | null): void {
  last = kit;
}

/** Only while its chart lives and is on screen. */
export function active(): ChartKit | null {
  if (last?.chart.dead) last = null;
  return last && last.chart.el.getClientRects().length > 0 ? last : null;
}

/** Whether the key was used. */
export function onKey(event: KeyboardEvent): boolean {
  return active()?.drawings.onKey(event) ?? false;
}

/** Before all other handlers: a key that a chart has used reaches none of them. */
export function bindChartKeys(): void {
  document.addEventListener(
    'keydown',
    (event) => {
      if (onKey(event)) event.stopPropagation();
    },
    true,
  );
}
