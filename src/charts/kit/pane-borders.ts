/**
 * The borders above the indicator panes. They can be dragged or moved with the arrow keys; a double click resets them.
 */
import { saveDiaryLater } from '../../app/save';
import { type PaneResizeStart, capturePaneResizeStart, resizePanes, setPaneLayout } from '../indicators/pane-layout';
import type { ChartStudyState } from '../indicators/types';
import { preventDefaultAndStopPropagation, getClickedAttributeValue } from './study-buttons';

interface BorderDrag {
  pointer: number;
  startY: number;
  index: number;
  base: PaneResizeStart;
}

function getBorderIndex(event: Event): number | null {
  const index = getClickedAttributeValue(event, 'data-cki-split');
  return index === null ? null : Number(index);
}

export class PaneBorders {
  private drag: BorderDrag | null = null;

  /**
   * `handles` is the element that contains the borders above the indicator panes. Its event listeners needn't be
   * removed, because they disappear with the element.
   */
  constructor(
    private readonly host: ChartStudyState,
    handles: HTMLElement,
  ) {
    const ofDrag = (then: (event: PointerEvent, drag: BorderDrag) => void) => (event: PointerEvent) => {
      if (event.pointerId !== this.drag?.pointer) return;
      preventDefaultAndStopPropagation(event);
      then(event, this.drag);
    };
    handles.addEventListener('pointerdown', (event) => this.startDrag(event));
    handles.addEventListener(
      'pointermove',
      ofDrag(({ clientY }, { index, startY, base }) => resizePanes(host, index, clientY - startY, base, false)),
    );
    handles.addEventListener(
      'pointerup',
      ofDrag(() => this.finish()),
    );
    for (const lost of ['pointercancel', 'lostpointercapture'] as const)
      handles.addEventListener(
        lost,
        ofDrag(() => this.cancel()),
      );
    handles.addEventListener('keydown', (event) => this.handleKey(event));
    handles.addEventListener('dblclick', (event) => {
      if (getBorderIndex(event) === null) return;
      preventDefaultAndStopPropagation(event);
      setPaneLayout(host, {}, true);
    });
  }

  /** Ends the drag of a pane border, if there is one, and saves the new pane heights. */
  finish(): void {
    if (this.drag) saveDiaryLater();
    this.drag = null;
  }

  /** Ends the drag of a pane border, if there is one, and restores the pane heights from before the drag. */
  cancel(): void {
    if (this.drag) setPaneLayout(this.host, this.drag.base.paneLayout, false);
    this.drag = null;
  }

  private startDrag(event: PointerEvent): void {
    const index = getBorderIndex(event);
    const base = capturePaneResizeStart(this.host);
    if (index === null || !base || event.button !== 0 || this.drag) return;
    preventDefaultAndStopPropagation(event);
    this.drag = { pointer: event.pointerId, startY: event.clientY, index, base };
    try {
      (event.target as Element).setPointerCapture(event.pointerId);
    } catch {
      // Without pointer capture the border moves only while the pointer is on it.
    }
  }

  private handleKey(event: KeyboardEvent): void {
    const index = getBorderIndex(event);
    if (index === null) return;
    const step = event.shiftKey ? 30 : 10;
    if (event.key === 'Home' || event.key === 'Enter') setPaneLayout(this.host, {}, true);
    else if (event.key === 'ArrowUp') resizePanes(this.host, index, -step, null, true);
    else if (event.key === 'ArrowDown') resizePanes(this.host, index, step, null, true);
    else return;
    preventDefaultAndStopPropagation(event);
  }
}
