import { clamp } from '../../helpers';
import { hasFinePointer, getTopInset } from '../elements';

const HELD = 'button, input, select, a, textarea';

/** Lets the user move a sheet by its header with the mouse. A double click moves it back. */
export function draggable(sheet: HTMLElement): void {
  const head = sheet.querySelector<HTMLElement>('.sheet-head');
  if (!head) return;
  const at = { x: 0, y: 0 };

  const place = (x: number, y: number): void => {
    const wide = (window.innerWidth || 1200) / 2 - 60;
    const height = window.innerHeight || 800;
    const low = height / 2 - 40;
    // The header with its close button must stay within reach.
    const high = Math.min(low, (height - sheet.offsetHeight) / 2 - getTopInset());
    at.x = clamp(x, -wide, wide);
    at.y = clamp(y, -high, low);
    sheet.style.translate = `${Math.round(at.x)}px ${Math.round(at.y)}px`;
  };

  // The sheet may become larger after it was moved.
  new ResizeObserver(() => {
    if (at.x !== 0 || at.y !== 0) place(at.x, at.y);
  }).observe(sheet);

  head.addEventListener('pointerdown', (down) => {
    if (down.button !== 0 || down.pointerType === 'touch' || window.innerWidth < 980 || !hasFinePointer()) return;
    if (down.target instanceof Element && down.target.closest(HELD)) return;
    try {
      head.setPointerCapture(down.pointerId);
    } catch {
      // Moving also works without pointer capture, as long as the pointer stays over the header.
    }
    const from = { x: at.x - down.clientX, y: at.y - down.clientY };
    const move = (event: PointerEvent): void => {
      if (event.pointerId === down.pointerId) place(from.x + event.clientX, from.y + event.clientY);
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
    if (!(event.target instanceof Element && event.target.closest('button'))) place(0, 0);
  });
}
