/** Lets the user resize the side panel by dragging its edge. */
import { clamp } from '../../foundation/helpers';
import type { DisposableStore } from '../kit/disposable-store';
import { saveWorkspace, workspace } from '../tabs/state';

/** `availableWidth` is the total width of the panel and the charts. */
export function clampSideWidth(wanted: number, room: number): number {
  return Math.round(clamp(wanted, 240, Math.max(320, 0.6 * (room || 1200))));
}

export function bindWidthDrag(
  handle: HTMLElement,
  panel: HTMLElement,
  owner: DisposableStore,
  apply: () => void,
): void {
  handle.addEventListener('pointerdown', (press) => {
    if (press.button !== 0) return;
    press.preventDefault();
    const drag = owner.child();
    const { signal } = drag;
    const [width, room] = [panel.offsetWidth, panel.parentElement?.clientWidth ?? 0];
    const follow = ({ clientX }: PointerEvent): void => {
      const towardsCharts = (clientX - press.clientX) * (workspace().left ? 1 : -1);
      workspace().sideW = clampSideWidth(width + towardsCharts, room);
      apply();
    };
    handle.setPointerCapture(press.pointerId);
    addEventListener('pointermove', follow, { signal });
    for (const end of ['pointerup', 'pointercancel']) addEventListener(end, () => drag.end(), { signal });
    document.body.classList.add('ts-resizing');
    drag.add(() => {
      document.body.classList.remove('ts-resizing');
      saveWorkspace();
    });
  });
  handle.addEventListener('dblclick', () => {
    saveWorkspace({ sideW: undefined });
    apply();
  });
}
