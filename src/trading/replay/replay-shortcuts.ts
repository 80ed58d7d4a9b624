/**
 * Keyboard shortcuts of replays. If several charts have a replay, the shortcuts control the one that was started or
 * clicked last.
 */
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';

let focusedChart: AssetChart | null = null;

export function enableReplayShortcutsFor(widget: AssetChart): void {
  focusedChart = widget;
}

export function disableReplayShortcutsFor(widget: AssetChart): void {
  if (focusedChart === widget) focusedChart = null;
}

function getKeyAction({ key, shiftKey }: KeyboardEvent, { chart, replay }: AssetChart): string | null {
  if (key === 'Escape') return chart.picking && 'cancel';
  if (!replay || !shiftKey) return null;
  return key === 'ArrowRight' ? 'step' : key === 'ArrowDown' ? 'play' : null;
}

export function handleReplayShortcut(event: KeyboardEvent): void {
  const { target } = event;
  if (!focusedChart?.host.isConnected) return;
  if (target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea, select'))) return;
  const action = getKeyAction(event, focusedChart);
  if (!action) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  focusedChart.replayAction(action);
}
