/*
 * Shows columns of hours and minutes at a time field and writes each choice into the field. The
 * field's value is the only record of the time: every choice reads it again and replaces one half.
 * `openPicker` holds the single open picker, and the document's listeners use it to decide whether
 * a click or key closes it. Choosing an hour leaves the picker open, while choosing a minute
 * completes the time and closes it.
 */
import { createElementFromMarkup, hasFinePointer, vibrate, getTopSafeAreaInset } from '../elements';
import { padToTwoDigits } from '../../helpers';
import { html, type Markup } from '../../text/markup';
import { getFieldBorderElement, dispatchChangeEvents } from './custom-selects';

interface OpenTimePicker {
  field: HTMLInputElement;
  element: HTMLElement;
}

let openPicker: OpenTimePicker | null = null;

export function isTimePickerOpen(): boolean {
  return openPicker !== null;
}

export function closeTimePicker(): void {
  openPicker?.element.remove();
  openPicker = null;
}

function renderColumn(part: 'h' | 'm', count: number, current: string | undefined): Markup {
  // The cells have two digits, like the parts of the field's value, so that "07" is found as the
  // current hour by a plain comparison.
  const cells = Array.from({ length: count }, (_, i) => padToTwoDigits(i));
  const buttons = cells.map(
    (cell) =>
      html`<button type="button" tabindex="-1" class="${cell === current && 'on'}" data-${part}="${cell}">${cell}</button>`,
  );
  return html`<div class="time-col">${buttons}</div>`;
}

function positionPicker(element: HTMLElement, box: Element): void {
  const from = box.getBoundingClientRect();
  const high = window.innerHeight || 800;
  const wide = window.innerWidth || 1200;
  const top = from.bottom + 4;
  // Reckons with a picker 230 pixels high and a gap of 4. In a window of 800 pixels, a field from
  // 700 to 740 gives a top of 744; 974 exceeds 800, so the picker goes above the field, at 466.
  element.style.top = `${top + 230 > high ? Math.max(8 + getTopSafeAreaInset(), from.top - 234) : top}px`;
  element.style.left = `${Math.max(8, Math.min(from.left, wide - 168))}px`;
}

function parseFieldTime(field: HTMLInputElement): [hour?: string, minute?: string] {
  // An empty field yields two undefined parts, so no cell is highlighted. Seconds are ignored, and
  // are lost when a choice is written back.
  const [, hour, minute] = /^(\d\d):(\d\d)/.exec(field.value) ?? [];
  return [hour, minute];
}

function writeFieldTime(field: HTMLInputElement, hour: string, minute: string): void {
  field.value = `${hour}:${minute}`;
  // Setting the value in code fires no events, so listeners of the field would miss the change
  // without this call.
  dispatchChangeEvents(field);
}

function chooseTimePart(field: HTMLInputElement, element: HTMLElement, cell: HTMLElement): void {
  // A missing part counts as "00": in an empty field, choosing the hour 09 gives 09:00. With 14:30
  // it gives 09:30.
  const [hour = '00', minute = '00'] = parseFieldTime(field);
  const { h, m } = cell.dataset;
  vibrate();
  // The values are strings, so "00" is truthy and midnight can be chosen.
  if (h) {
    for (const other of element.querySelectorAll('[data-h]')) other.classList.toggle('on', other === cell);
    writeFieldTime(field, h, minute);
  } else if (m) {
    writeFieldTime(field, hour, m);
    closeTimePicker();
  }
}

export function openTimePicker(field: HTMLInputElement): void {
  // Another click on the same field keeps the picker and its scroll positions.
  if (openPicker?.field === field) return;
  closeTimePicker();
  const [hour, minute] = parseFieldTime(field);
  const element = createElementFromMarkup(
    html`<div class="time-pop" aria-hidden="true">${renderColumn('h', 24, hour)}${renderColumn('m', 60, minute)}</div>`,
  );
  document.body.append(element);
  positionPicker(element, getFieldBorderElement(field));
  for (const cell of element.querySelectorAll<HTMLElement>('.on')) {
    const list = cell.parentElement;
    // Centres the chosen cell. This needs the element to be in the document already, because the
    // sizes are zero before that.
    if (list) list.scrollTop = cell.offsetTop - (list.clientHeight - cell.offsetHeight) / 2;
  }
  // Keeps the focus in the field, which a press on a cell would otherwise take away.
  element.addEventListener('mousedown', (event) => event.preventDefault());
  element.addEventListener('click', (event) => {
    const cell = (event.target as Element).closest<HTMLElement>('button');
    if (cell) chooseTimePart(field, element, cell);
  });
  openPicker = { field, element };
}

/** Opens columns of hours and minutes when a time field is clicked on a computer. Typing a time still works. */
export function installTimePicker(): void {
  document.addEventListener('click', (event) => {
    const field = event.target instanceof Element ? event.target.closest<HTMLInputElement>('input[type="time"]') : null;
    if (field && !field.disabled && !field.readOnly && hasFinePointer()) openTimePicker(field);
  });
  document.addEventListener(
    'mousedown',
    (event) => {
      const target = event.target as Node | null;
      // A press on another time field closes this picker first; the click that follows opens the
      // new one.
      if (openPicker && !openPicker.element.contains(target) && !openPicker.field.contains(target)) closeTimePicker();
    },
    true,
  );
  document.addEventListener(
    'keydown',
    (event) => {
      if (!openPicker || !['Escape', 'Tab', 'Enter'].includes(event.key)) return;
      closeTimePicker();
      // Enter closes the picker and must not click the main button of the sheet below.
      if (event.key !== 'Tab') event.preventDefault();
      // Escape stops here, so that handlers further down the page don't respond to it as well. Tab
      // keeps its default action and moves the focus on.
      if (event.key === 'Escape') event.stopPropagation();
    },
    true,
  );
}
