/**
 * The two date fields of a period, with buttons for common periods. The period picker and the Excel export use them.
 */
import { engine } from '../../diary/engine';
import type { Day } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { icon } from '../../foundation/icons';
import { html, type Markup } from '../../foundation/text/markup';
import { addDays, firstOfMonth, isCalendarDay, getToday } from '../../foundation/time/days';
import './sheets.css';
import { $$ } from '../../foundation/ui/elements';
import { toast } from '../../foundation/ui/toasts';
import { renderChoiceChips } from '../../foundation/ui/choices';
import { findClosestTarget } from '../../foundation/ui/click-delegation';

/**
 * "m0" is this month, "m1" the previous month, "q" begins 91 days ago and ends today, "y" is this year, and "all" the
 * whole history.
 */
export type PeriodPreset = 'm0' | 'm1' | 'q' | 'y' | 'all';
export type DayRange = [from: Day, to: Day];

/**
 * Returns the first and the last day of a preset period, for example of this month. `firstDay` is the first day of the
 * period "all".
 */
export function getPresetRange(preset: PeriodPreset, firstDay: Day = engine.firstDate()): DayRange {
  const now = getToday();
  const endOfLastMonth = addDays(firstOfMonth(now), -1);
  const days: Record<PeriodPreset, DayRange> = {
    m0: [firstOfMonth(now), now],
    m1: [firstOfMonth(endOfLastMonth), endOfLastMonth],
    q: [addDays(now, -91), now],
    y: [`${now.slice(0, 4)}-01-01`, now],
    all: [firstDay, now],
  };
  return days[preset];
}

function dayField(label: string, name: string, day: Day, firstDay: Day): Markup {
  return html`<label class="field"><span class="field-l">${label}</span><span class="in">
    <input type="date" name="${name}" value="${day}" min="${firstDay}" max="${getToday()}">${icon('calendar')}</span></label>`;
}

export function renderPeriodFields(
  presets: readonly [PeriodPreset, string][],
  activePreset: PeriodPreset | null,
  [from, to]: DayRange,
  firstDay: Day = engine.firstDate(),
): Markup {
  return html`${renderChoiceChips(presets, activePreset, 'preset')}
    <div class="two">${dayField(T('С'), 'from', from, firstDay)}${dayField(T('По'), 'to', to, firstDay)}</div>`;
}

const getDateInputs = (body: HTMLElement): HTMLInputElement[] => $$<HTMLInputElement>('input[type="date"]', body);

/** Returns the first and the last day that the user has entered. An empty field gives an empty text. */
export function readPeriodFields(body: HTMLElement): DayRange {
  const [from, to] = getDateInputs(body);
  return [from?.value ?? '', to?.value ?? ''];
}

/** Returns null and shows a message when the fields hold no valid period. */
export function readValidPeriod(body: HTMLElement): DayRange | null {
  const [from, to] = readPeriodFields(body);
  if (isCalendarDay(from) && isCalendarDay(to) && from <= to) return [from, to];
  toast(T('Проверьте даты'), 'err');
  return null;
}

/**
 * Fills in the date fields when the user clicks on the button of a common period. When the user edits a field, no
 * button stays selected. `onChange` is called after both.
 */
export function bindPeriodFields(body: HTMLElement, onChange?: () => void): void {
  const markPreset = (chosen: Element | null): void => {
    for (const chip of $$('[data-preset]', body)) {
      chip.classList.toggle('active', chip === chosen);
      chip.setAttribute('aria-pressed', String(chip === chosen));
    }
    onChange?.();
  };
  body.addEventListener('input', () => markPreset(null));
  body.addEventListener('click', (event) => {
    const chip = findClosestTarget(event, '[data-preset]');
    const [from, to] = getDateInputs(body);
    if (!chip || !from || !to) return;
    const [start, end] = getPresetRange(chip.dataset['preset'] as PeriodPreset, from.min);
    from.value = start < from.min ? from.min : start;
    to.value = end;
    markPreset(chip);
  });
}
