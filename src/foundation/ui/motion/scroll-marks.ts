/** Slows down or pauses animations while the user scrolls, and hides the tooltip of a sparkline. */
import { recordScrollTime } from './frames';
import { hideSparklineTooltip } from '../tips/sparkline-tooltips';

let markedSheet: Element | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;

function unmarkSheet(): void {
  markedSheet?.classList.remove('scrolling');
  markedSheet = null;
}

/** Marks a sheet while its content scrolls. The CSS pauses the animations in a marked sheet. */
function markScrollingSheet(scrolled: EventTarget | null): void {
  const sheet = scrolled instanceof Element ? scrolled.closest('.sheet') : null;
  if (!sheet) return;
  if (sheet !== markedSheet) unmarkSheet();
  markedSheet = sheet;
  sheet.classList.add('scrolling');
  clearTimeout(timer);
  timer = setTimeout(unmarkSheet, 220);
}

export function slowAnimationsWhileScrolling(): void {
  const quietly = { capture: true, passive: true };
  document.addEventListener(
    'scroll',
    (event) => {
      recordScrollTime();
      hideSparklineTooltip();
      markScrollingSheet(event.target);
    },
    quietly,
  );
  document.addEventListener('touchmove', recordScrollTime, quietly);
}
