/** Lets the user resize a list's columns by dragging, and choose them in a menu. */
import { T } from '../../foundation/i18n';
import { html } from '../../foundation/text/markup';
import { closePopoverAnchoredIn, closePopover } from '../../foundation/ui/menus/popover';
import { findClosestTarget } from '../../foundation/ui/click-delegation';
import { openSmallMenu } from '../kit/small-menu';
import { saveColumnSettings } from './column-settings';
import type { ListColumns } from './list-columns';
import { COLUMN_GAP } from './column-widths';
import { $, $$ } from '../../foundation/ui/elements';

/**
 * Opens the menu with a checkbox for each column, shown or not, and a button that resets them. The
 * boxes of fixed columns are disabled. Both listeners change `listColumns` first and then call
 * `applyWidths`, because the variables are computed from the changed settings.
 */
function openColumnMenu(
  listColumns: ListColumns,
  anchor: HTMLElement,
  applyWidths: () => void,
  position?: { x: number; y: number },
): void {
  const boxes = listColumns.cols.map(
    ({ id, title, hint = title, fixed }) =>
      html`<label class="vm-item chk-row"><input type="checkbox" value="${id}" ${listColumns.on(id) && 'checked'} ${fixed && 'disabled'}>${T(hint)}</label>`,
  );
  const content = html`<p class="term-menu-t">${T('Столбцы')}</p>${boxes}<button type="button" class="vm-item">${T('Как было')}</button>`;
  const element = openSmallMenu(anchor, { cls: 'kc-menu', content, at: position })?.element;
  // The `change` events of the boxes bubble up to the menu, so one listener serves them all, and
  // the box's value tells which column to show or hide.
  element?.addEventListener('change', ({ target }) => {
    if (target instanceof HTMLInputElement) listColumns.show(target.value, target.checked);
    applyWidths();
  });
  element?.addEventListener('click', (event) => {
    if (!findClosestTarget(event, 'button')) return;
    listColumns.reset();
    applyWidths();
    // The menu stays as it was drawn, so after a reset each box is set again from the default
    // visibility of its column.
    for (const box of $$<HTMLInputElement>('input', element)) box.checked = listColumns.on(box.value);
  });
}

/**
 * Attaches the pointer, mouse and menu listeners to the list and sets its width variables at once.
 * The caller must keep the returned function and call it when the list goes away, because some
 * listeners are on the window and would outlive the element.
 */
export function enableColumnCustomization(listColumns: ListColumns, listElement: HTMLElement): () => void {
  const abortController = new AbortController();
  const { signal } = abortController;
  let drag: { id: string; x: number; width: number } | null = null;

  const applyWidths = (): void => {
    const otherColumns = listColumns.shown().slice(1);
    listElement.style.setProperty('--cols', listColumns.style());
    listElement.style.setProperty('--cols-w', `${listColumns.minWidth()}px`);
    // These variables are for rows that don't use the grid: the width of each column after the first, and their total
    // width with gaps.
    for (const { id } of otherColumns) listElement.style.setProperty(`--col-${id}`, `${listColumns.width(id)}px`);
    // Each column counts with one gap, as in the list's least width. For other columns of 320, 40
    // and 70 pixels this is 326 + 46 + 76 = 448px.
    listElement.style.setProperty(
      '--cols-rest',
      `${otherColumns.reduce((sum, { id }) => sum + listColumns.width(id) + COLUMN_GAP, 0)}px`,
    );
  };
  const startDrag = (event: PointerEvent): void => {
    // Only the main mouse button, a touch or a pen contact starts a drag, so a right click on a
    // handle can still open the menu.
    const handle = event.button === 0 ? findClosestTarget(event, '[data-kcr]') : null;
    const id = handle?.dataset['kcr'];
    if (!id) return;
    event.preventDefault();
    event.stopPropagation();
    drag = { id, x: event.clientX, width: listColumns.width(id) };
    // With the pointer captured, its events keep going to the handle even when it leaves the
    // narrow strip or the list.
    handle.setPointerCapture(event.pointerId);
    listElement.classList.add('kc-drag');
  };
  const dragColumn = ({ clientX }: PointerEvent): void => {
    if (!drag) return;
    // The handle is at the column's left edge, so moving it to the right makes the column narrower.
    listColumns.setWidth(drag.id, drag.width - (clientX - drag.x));
    applyWidths();
  };
  const endDrag = (): void => {
    if (!drag) return;
    drag = null;
    listElement.classList.remove('kc-drag');
    // The moves change the width only in memory, and this one call stores the result when the drag
    // ends.
    saveColumnSettings();
  };
  const resetWidth = (event: MouseEvent): void => {
    const id = findClosestTarget(event, '[data-kcr]')?.dataset['kcr'];
    if (!id) return;
    // `null` clears the stored width, so the column goes back to the `w` of its definition, or to
    // 0 if it has none.
    listColumns.setWidth(id, null);
    saveColumnSettings();
    applyWidths();
  };
  const openMenuAtPointer = (event: MouseEvent): void => {
    // A right click on any header cell opens the menu at the pointer, but the menu is anchored to
    // the list's menu button. Without that button the browser's own menu appears, since the
    // default isn't prevented.
    const button = findClosestTarget(event, '[data-kc]') && $('[data-kcmenu]', listElement);
    if (!button) return;
    event.preventDefault();
    closePopover();
    openColumnMenu(listColumns, button, applyWidths, { x: event.clientX, y: event.clientY });
  };
  const openMenuAtButton = (event: MouseEvent): void => {
    const button = findClosestTarget(event, '[data-kcmenu]');
    if (!button) return;
    event.stopPropagation();
    openColumnMenu(listColumns, button, applyWidths);
  };

  listElement.addEventListener('pointerdown', startDrag, { signal, capture: true });
  // Moves and releases are heard on the window, so a drag goes on outside the list.
  addEventListener('pointermove', dragColumn, { signal });
  addEventListener('pointerup', endDrag, { signal });
  addEventListener('pointercancel', endDrag, { signal });
  listElement.addEventListener('dblclick', resetWidth, { signal });
  listElement.addEventListener('contextmenu', openMenuAtPointer, { signal });
  // Listening in the capture phase lets `stopPropagation` keep the click from handlers on the
  // button itself and on the elements around the list.
  listElement.addEventListener('click', openMenuAtButton, { signal, capture: true });
  applyWidths();
  return () => {
    abortController.abort();
    // Must run even though the listeners are gone: a drag cut short here still has its width saved
    // and its class removed.
    endDrag();
    closePopoverAnchoredIn(listElement);
    for (const name of Array.from(listElement.style))
      if (name.startsWith('--col')) listElement.style.removeProperty(name);
  };
}
