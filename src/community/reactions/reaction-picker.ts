import { clamp } from '../../foundation/helpers';
import { html } from '../../foundation/text/markup';
import { restoreFocus, trapFocus, focusDialog } from '../../foundation/ui/focus';
import type { ReactionKind, Reactions } from '../rules/records';
import { REACTION_KINDS, playReactionDrawing, renderReactionDrawing } from './reaction-drawing';
import { renderReactionButtonAttributes } from './reaction-row';
import { registerPopover, unregisterPopover, closeOtherPopover } from '../../foundation/ui/menus/popover';
import { createElementFromMarkup, getTopSafeAreaInset } from '../../foundation/ui/elements';

const GAP = 8;

/** Places the pop-up above the button, or below the button if there is too little room above it. */
function positionAtButton(list: HTMLElement, button: Element): void {
  const { left, top, bottom, width } = button.getBoundingClientRect();
  const above = top - GAP - list.offsetHeight;
  list.style.left = `${clamp(left + (width - list.offsetWidth) / 2, GAP, innerWidth - list.offsetWidth - GAP)}px`;
  list.style.top = `${above < GAP + getTopSafeAreaInset() ? bottom + GAP : above}px`;
}

/** Opens the pop-up with all reactions. A second click on the button closes the pop-up. */
export function openReactionPicker(
  button: HTMLElement,
  record: Reactions,
  onChoose: (kind: ReactionKind) => void,
): void {
  if (!closeOtherPopover(button)) return;
  const list = createElementFromMarkup(html`<div class="rx-list" role="group" tabindex="-1"></div>`);
  const abortController = new AbortController();

  function close(): void {
    abortController.abort();
    unregisterPopover(list);
    restoreFocus(list, button);
    list.remove();
  }

  for (const [i, kind] of REACTION_KINDS.entries()) {
    const option = createElementFromMarkup(
      html`<button ${renderReactionButtonAttributes(record, kind)} style="animation-delay:${40 + 24 * i}ms">${renderReactionDrawing(kind)}</button>`,
    );
    option.addEventListener('pointerenter', () => playReactionDrawing(option));
    option.addEventListener('click', () => {
      close();
      onChoose(kind);
    });
    list.append(option);
  }
  list.addEventListener('keydown', (event) => {
    event.stopPropagation();
    if (event.key === 'Escape') close();
    else if (event.key === 'Tab') trapFocus(list, event);
  });
  // A click on the button itself is handled by `closeOtherPopover`. If the pop-up closed on pointer-down, the click
  // would open it again.
  const closeIfOutside = ({ target }: Event): unknown =>
    [list, button].some((own) => own.contains(target as Node)) || close();
  for (const type of ['pointerdown', 'wheel'])
    document.addEventListener(type, closeIfOutside, { capture: true, passive: true, signal: abortController.signal });
  document.body.append(list);
  registerPopover(list, button, close);
  positionAtButton(list, button);
  focusDialog(list);
}
