import { recordScrollTime } from './frames';
import { sparkTipHide } from '../tips/sparkline-tooltips';

let marked: Element | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;

function unmark(): void {
  marked?.classList.remove('scrolling');
  marked = null;
}

/** Marks a sheet while its content scrolls; the style sheet pauses its animations then. */
function markSheet(scrolled: EventTarget | null): void {
  const sheet = scrolled instanceof Element ? scrolled.closest('.sheet') : null;
  if (!sheet) return;
  if (sheet !== marked) unmark();
  marked = sheet;
  sheet.classList.add('scrolling');
  clearTimeout(timer);
  timer = setTimeout(unmark, 220);
}

export function trackScrolling(): void {
  const quietly = { capture: true, passive: true };
  document.addEventListener(
    'scroll',
    (event) => {
      recordScrollTime();
      sparkTipHide();
      markSheet(event.target);
    },
    quietly,
  );
  document.addEventListener('touchmove', recordScrollTime, quietly);
}
