/** Lets the user resize a list's columns by dragging, and choose them in a menu. */
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import { closePopoverAnchoredIn, closePop } from '../../foundation/ui/menus/popover';
import { closestTarget } from '../../foundation/ui/click-delegation';
import { openSmallMenu } from '../kit/small-menu';
import { saveColumnChoices } from './column-choices';
import type { ColumnSet } from './column-set';
import { COLUMN_GAP } from './widths';
import { $, $$ } from '../../foundation/ui/elements';

/**
 * Builds the menu from the set's current state and opens it at `anchor`, or at the point `at` when
 * one is given. Each checkbox carries its column id as its value, which is how the listeners below
 * know which column to change. If no menu element comes back, no listeners are attached.
 */
function columnMenu(set: ColumnSet, anchor: HTMLElement, apply: () => void, at?: { x: number; y: number }): void {
  const boxes = set.cols.map(
    ({ id, title, hint = title, fixed }) =>
      html`<label class="vm-item chk-row"><input type="checkbox" value="${id}" ${set.on(id) && 'checked'} ${fixed && 'disabled'}>${T(hint)}</label>`,
  );
  const content = html`<p class="term-menu-t">${T('Столбцы')}</p>${boxes}<button type="button" class="vm-item">${T('Как было')}</button>`;
  const element = openSmallMenu(anchor, { cls: 'kc-menu', content, at })?.element;
  element?.addEventListener('change', ({ target }) => {
    if (target instanceof HTMLInputElement) set.show(target.value, target.checked);
    apply();
  });
  element?.addEventListener('click', (event) => {
    // Clicks on the labels and checkboxes bubble here too, and only the button may reset the
    // columns.
    if (!closestTarget(event, 'button')) return;
    set.reset();
    apply();
    // The open menu isn't drawn again after a reset, so its boxes are brought in line here.
    // Setting `checked` from code fires no `change` event, so this doesn't call `set.show` again.
    for (const box of $$<HTMLInputElement>('input', element)) box.checked = set.on(box.value);
  });
}

/**
 * Connects a column set to its list's element, and returns the function that undoes this. The
 * listeners share `drag`, which is null unless a handle is held down.
 */
export function bindColumns(set: ColumnSet, host: HTMLElement): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  let drag: { id: string; x: number; width: number } | null = null;

  const apply = (): void => {
    const others = set.shown().slice(1);
    host.style.setProperty('--cols', set.style());
    host.style.setProperty('--cols-w', `${set.minWidth()}px`);
    // These variables are for rows that don't use the grid: the width of each column after the first, and their total
    // width with gaps.
    for (const { id } of others) host.style.setProperty(`--col-${id}`, `${set.width(id)}px`);
    // The first column is left out, because it takes the remaining space. Other columns of 70, 56
    // and 70 pixels give 76 + 62 + 76 = 214px.
    host.style.setProperty('--cols-rest', `${others.reduce((sum, { id }) => sum + set.width(id) + COLUMN_GAP, 0)}px`);
  };
  const press = (event: PointerEvent): void => {
    const handle = event.button === 0 ? closestTarget(event, '[data-kcr]') : null;
    const id = handle?.dataset['kcr'];
    if (!id) return;
    event.preventDefault();
    event.stopPropagation();
    // Keeps the width and pointer position from the start of the drag, so each move is computed
    // from these and rounding doesn't add up. With a width of 70 and a press at x = 400, moving to
    // x = 380 asks for 70 - (380 - 400) = 90.
    drag = { id, x: event.clientX, width: set.width(id) };
    handle.setPointerCapture(event.pointerId);
    host.classList.add('kc-drag');
  };
  const move = ({ clientX }: PointerEvent): void => {
    if (!drag) return;
    // The handle is at the column's left edge, so moving it to the right makes the column narrower.
    set.setWidth(drag.id, drag.width - (clientX - drag.x));
    apply();
  };
  const release = (): void => {
    // This runs for every pointer release in the window, so without the check a plain click
    // anywhere would save.
    if (!drag) return;
    drag = null;
    host.classList.remove('kc-drag');
    saveColumnChoices();
  };
  const usualWidth = (event: MouseEvent): void => {
    const id = closestTarget(event, '[data-kcr]')?.dataset['kcr'];
    if (!id) return;
    set.setWidth(id, null);
    saveColumnChoices();
    apply();
  };
  const menuAtPointer = (event: MouseEvent): void => {
    const button = closestTarget(event, '[data-kc]') && $('[data-kcmenu]', host);
    if (!button) return;
    event.preventDefault();
    closePop();
    columnMenu(set, button, apply, { x: event.clientX, y: event.clientY });
  };
  const menuAtButton = (event: MouseEvent): void => {
    const button = closestTarget(event, '[data-kcmenu]');
    if (!button) return;
    event.stopPropagation();
    columnMenu(set, button, apply);
  };

  host.addEventListener('pointerdown', press, { signal, capture: true });
  addEventListener('pointermove', move, { signal });
  addEventListener('pointerup', release, { signal });
  addEventListener('pointercancel', release, { signal });
  host.addEventListener('dblclick', usualWidth, { signal });
  host.addEventListener('contextmenu', menuAtPointer, { signal });
  host.addEventListener('click', menuAtButton, { signal, capture: true });
  apply();
  return () => {
    listening.abort();
    // The listeners are already gone, so a drag still in progress has to be ended here, or the
    // `kc-drag` class would stay on the element.
    release();
    closePopoverAnchoredIn(host);
    // `host.style` is live, so the names are copied before any is removed. The prefix covers both
    // the `--cols` variables and those of single columns, including columns hidden since they were
    // set.
    for (const name of Array.from(host.style)) if (name.startsWith('--col')) host.style.removeProperty(name);
  };
}
