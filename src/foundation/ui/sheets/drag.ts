import { clamp } from '../../helpers';
import { hasFinePointer, getTopSafeAreaInset } from '../elements';

const INTERACTIVE_ELEMENTS = 'button, input, select, a, textarea';

/**
 * Lets the user move a sheet by its header with the mouse, if the window is wide enough. A double click on the header
 * moves the sheet back.
 */
export function makeDraggable(sheet: HTMLElement): void {
  const head = sheet.querySelector<HTMLElement>('.sheet-head');
  if (!head) return;
  const offset = { x: 0, y: 0 };

  const moveTo = (x: number, y: number): void => {
    const wide = (window.innerWidth || 1200) / 2 - 60;
    const height = window.innerHeight || 800;
    const low = height / 2 - 40;
    // The header with its close button must stay within reach.
    const high = Math.min(low, (height - sheet.offsetHeight) / 2 - getTopSafeAreaInset());
    offset.x = clamp(x, -wide, wide);
    offset.y = clamp(y, -high, low);
    sheet.style.translate = `${Math.round(offset.x)}px ${Math.round(offset.y)}px`;
  };

  // If the sheet becomes larger after it was moved, its position is corrected, so that the header stays within reach.
  new ResizeObserver(() => {
    if (offset.x !== 0 || offset.y !== 0) moveTo(offset.x, offset.y);
  }).observe(sheet);

  head.addEventListener('pointerdown', (down) => {
    if (down.button !== 0 || down.pointerType === 'touch' || window.innerWidth < 980 || !hasFinePointer()) return;
    if (down.target instanceof Element && down.target.closest(INTERACTIVE_ELEMENTS)) return;
    try {
      head.setPointerCapture(down.pointerId);
    } catch {
      // Moving also works without pointer capture, as long as the pointer stays over the header.
    }
    const from = { x: offset.x - down.clientX, y: offset.y - down.clientY };
    const move = (event: PointerEvent): void => {
      if (event.pointerId === down.pointerId) moveTo(from.x + event.clientX, from.y + event.clientY);
    };
    const end = (event: PointerEvent): void => {
      if (event.pointerId !== down.pointerId) return;
      sheet.classList.remove('dragging');
      head.removeEventListener('pointermove', move);
      head.removeEventListener('pointerup', end);
      head.removeEventListener('pointercancel', end);
    };
    sheet.classList.add('dragging');
    head.addEventListener('pointermove', move);
    head.addEventListener('pointerup', end);
    head.addEventListener('pointercancel', end);
    down.preventDefault();
  });

  head.addEventListener('dblclick', (event) => {
    if (!(event.target instanceof Element && event.target.closest('button'))) moveTo(0, 0);
  });
}
