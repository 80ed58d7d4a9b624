/** The chart that receives the keyboard shortcuts: the one that was created, clicked or given a tool last. */
import type { StudyAndDrawingPlugin } from './study-and-drawing-kit';

let lastUsedKit: StudyAndDrawingPlugin | null = null;

/** Makes a chart the one that receives keyboard shortcuts. */
export function setActive(kit: StudyAndDrawingPlugin | null): void {
  lastUsedKit = kit;
}

/**
 * Returns the plugin of the chart that receives keyboard shortcuts. Null if this chart no longer exists or isn't
 * visible.
 */
export function active(): StudyAndDrawingPlugin | null {
  if (lastUsedKit?.chart.dead) lastUsedKit = null;
  return lastUsedKit && lastUsedKit.chart.el.getClientRects().length > 0 ? lastUsedKit : null;
}

/** Handles a key on the active chart and returns whether it was a shortcut. */
export function onKey(event: KeyboardEvent): boolean {
  return active()?.drawings.onKey(event) ?? false;
}

/** Listens for keys before all other handlers, which don't receive a key that a chart has used. */
export function bindChartKeyboardShortcuts(): void {
  document.addEventListener(
    'keydown',
    (event) => {
      if (onKey(event)) event.stopPropagation();
    },
    true,
  );
}
