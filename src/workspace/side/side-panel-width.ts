/** Lets the user resize the side panel by dragging its edge. */
import { clamp } from '../../foundation/helpers';
import type { DisposableStore } from '../kit/disposable-store';
import { saveWorkspace, getWorkspaceState } from '../tabs/workspace-state';

/**
 * Limits the width of the side panel, so that enough space remains for the charts. `availableWidth` is the width of the
 * panel and everything beside it, or 0 if it is unknown.
 */
export function clampSidePanelWidth(width: number, availableWidth: number): number {
  return Math.round(clamp(width, 240, Math.max(320, 0.6 * (availableWidth || 1200))));
}

export function enableSidePanelResizing(
  handle: HTMLElement,
  panel: HTMLElement,
  ownerDisposables: DisposableStore,
  applyWidth: () => void,
): void {
  handle.addEventListener('pointerdown', (pointerDown) => {
    if (pointerDown.button !== 0) return;
    pointerDown.preventDefault();
    const drag = ownerDisposables.createChild();
    const { signal } = drag;
    const [width, availableWidth] = [panel.offsetWidth, panel.parentElement?.clientWidth ?? 0];
    const resize = ({ clientX }: PointerEvent): void => {
      const towardsCharts = (clientX - pointerDown.clientX) * (getWorkspaceState().left ? 1 : -1);
      getWorkspaceState().sideW = clampSidePanelWidth(width + towardsCharts, availableWidth);
      applyWidth();
    };
    handle.setPointerCapture(pointerDown.pointerId);
    addEventListener('pointermove', resize, { signal });
    for (const end of ['pointerup', 'pointercancel']) addEventListener(end, () => drag.dispose(), { signal });
    document.body.classList.add('ts-resizing');
    drag.add(() => {
      document.body.classList.remove('ts-resizing');
      saveWorkspace();
    });
  });
  handle.addEventListener('dblclick', () => {
    saveWorkspace({ sideW: undefined });
    applyWidth();
  });
}
