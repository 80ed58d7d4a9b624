/**
 * The indicators and drawings of the chart that receives keyboard shortcuts. This is the chart that was created,
 * selected or used last.
 */
import type { StudyAndDrawingPlugin } from './study-and-drawing-kit';

let lastUsedKit: StudyAndDrawingPlugin | null = null;

/** Sets the chart that receives keyboard shortcuts; null means that no chart does. */
export function setChartForKeyboardShortcuts(kit: StudyAndDrawingPlugin | null): void {
  lastUsedKit = kit;
}

/**
 * Returns the indicators and drawings of the chart that receives keyboard shortcuts, or null if there is no such chart
 * or it isn't visible.
 */
export function getChartForKeyboardShortcuts(): StudyAndDrawingPlugin | null {
  if (lastUsedKit?.chart.dead) lastUsedKit = null;
  return lastUsedKit && lastUsedKit.chart.el.getClientRects().length > 0 ? lastUsedKit : null;
}

/** Passes a pressed key to the chart that receives keyboard shortcuts. Returns whether the key was a shortcut. */
export function handleChartKey(event: KeyboardEvent): boolean {
  return getChartForKeyboardShortcuts()?.drawings.onKey(event) ?? false;
}

/**
 * Listens for keys in the capture phase, so that the elements of the page don't receive a key that a chart has used.
 */
export function bindChartKeyboardShortcuts(): void {
  document.addEventListener(
    'keydown',
    (event) => {
      if (handleChartKey(event)) event.stopPropagation();
    },
    true,
  );
}
