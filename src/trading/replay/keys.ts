/**
 * Keyboard shortcuts of replays. If several charts have a replay, the shortcuts control the one that was started or
 * clicked last.
 */
import type { AssetChart } from '../../charts/widgets/asset/asset-chart';

let focused: AssetChart | null = null;

export function focusReplayKeys(widget: AssetChart): void {
  focused = widget;
}

export function releaseReplayKeys(widget: AssetChart): void {
  if (focused === widget) focused = null;
}

function actionOf({ key, shiftKey }: KeyboardEvent, { chart, replay }: AssetChart): string | null {
  if (key === 'Escape') return chart.picking && 'cancel';
  if (!replay || !shiftKey) return null;
  return key === 'ArrowRight' ? 'step' : key === 'ArrowDown' ? 'play' : null;
}

export function handleReplayKey(event: KeyboardEvent): void {
  const { target } = event;
  if (!focused?.host.isConnected) return;
  if (target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea, select'))) return;
  const action = actionOf(event, focused);
  if (!action) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  focused.replayAction(action);
}
