import { hasFinePointer } from '../elements';
import { openSelectMenu } from './menus';

/** The element that draws the field's border, or the field itself. Menus open below this element. */
export function getFieldBorderElement(field: HTMLElement): HTMLElement {
  return field.closest<HTMLElement>('.in') ?? field;
}

/** Fires the events that the browser fires after a choice by the user. */
export function dispatchChangeEvents(field: HTMLElement): void {
  field.dispatchEvent(new Event('input', { bubbles: true }));
  field.dispatchEvent(new Event('change', { bubbles: true }));
}

function openOptionMenu(select: HTMLSelectElement): void {
  const items = [...select.options]
    .filter((option) => !option.disabled && !option.hidden)
    .map((option) => [option.value, option.text] as const);
  const element = openSelectMenu(select, {
    items,
    value: select.value,
    cls: 'ui-selmenu',
    box: getFieldBorderElement(select),
    keepFocus: true,
    onPick: (value) => {
      if (value === select.value) return;
      select.value = value;
      dispatchChangeEvents(select);
    },
  });
  if (!element) return;
  element.style.maxHeight = `${Math.max(160, Math.min(420, window.innerHeight - 24))}px`;
  const current = element.querySelector<HTMLElement>('.on');
  if (current) element.scrollTop = current.offsetTop - element.clientHeight / 2;
}

/**
 * Replaces the system's drop-down lists by the app's own menus on computers. The keyboard still controls the original
 * element.
 */
export function installCustomSelects(): void {
  document.addEventListener(
    'mousedown',
    (event) => {
      const select = event.target instanceof Element ? event.target.closest('select') : null;
      if (!select || event.button !== 0 || select.multiple || select.disabled) return;
      if ('native' in select.dataset || !hasFinePointer()) return;
      event.preventDefault();
      select.focus();
      openOptionMenu(select);
    },
    true,
  );
}
