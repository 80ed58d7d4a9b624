/** The settings of one indicator. The chart stays visible and shows each change at once. */
import { saveDiaryLater } from '../../../app/save';
import { T } from '../../../foundation/i18n';
import { selectOnFocus } from '../../../foundation/ui/select-on-focus';
import type { Sheet } from '../../../foundation/ui/sheets/sheets';
import type { SettingsRecord } from '../../model/chart-settings';
import { findStudyDefinition } from '../catalogue';
import { STUDY_COLORS, getStudyPalette } from '../study-palette';
import { refreshStudies } from '../refresh-studies';
import {
  replaceStoredStudyParams,
  resetStudyPalette,
  setStudyParams,
  getStoredStudyParams,
  getStudyName,
} from '../study-params';
import { readStudySettingsExceptColours, renderStudySettings } from './study-settings-form';
import './sheets.css';
import { openSheet } from '../../../foundation/ui/sheets/sheets';
import { $, setText, createElementFromMarkup } from '../../../foundation/ui/elements';

/**
 * Each further input within this time restarts the wait, so dragging in a colour picker doesn't
 * redraw the charts for every single event.
 */
const APPLY_DELAY_MS = 40;

/**
 * The settings sheet that was opened last. It is closed before another one opens, because the two would cover each
 * other.
 */
let currentSheet: Sheet | null = null;

/**
 * Opens the settings of an indicator, or returns null for an unknown one. `onChange` is called after each change; by
 * default all charts are updated.
 */
export function openStudySettings(id: string, onChange: () => void = refreshStudies): Sheet | null {
  const entry = findStudyDefinition(id);
  if (!entry) return null;
  currentSheet?.close();
  // Changes are stored while the sheet is open, so the state at opening is kept here for the
  // cancel button to restore.
  const initialPatch = getStoredStudyParams(id);
  const form = createElementFromMarkup<HTMLFormElement>(renderStudySettings(entry));
  /** The colours that the user has changed. Null resets a colour to that of the theme. */
  const colours: SettingsRecord = {};
  let applyTimer: ReturnType<typeof setTimeout> | undefined;

  // Reads the form and shows or clears the message about the wrong order. The changed colours are
  // added last.
  const read = (): { patch: SettingsRecord; disorder: boolean } => {
    const { patch, hasDisorderedPair } = readStudySettingsExceptColours(form);
    setText($('.cki-error', form), hasDisorderedPair ? T('Первое значение должно быть меньше второго') : '');
    return { patch: { ...patch, ...colours }, disorder: hasDisorderedPair };
  };
  const applySoon = (): void => {
    clearTimeout(applyTimer);
    applyTimer = setTimeout(() => {
      // The form is read when the timer fires, not when the event arrives, so the latest values
      // are applied.
      setStudyParams(id, read().patch, true);
      onChange();
      setText($('.title', sheet.el), getStudyName(id));
    }, APPLY_DELAY_MS);
  };
  // The timer must be stopped first. Otherwise a pending update could write the form's values over
  // the change, for example just after the user has cancelled.
  const finish = (change: () => void): void => {
    clearTimeout(applyTimer);
    change();
    onChange();
    sheet.close(true);
  };
  // The open form still shows the old values, so a new one is built from the stored parameters.
  // Cancelling there returns to the state after the reset.
  const finishAndReopen = (change: () => void): void => {
    finish(change);
    openStudySettings(id, onChange);
  };
  const confirm = (): void => {
    // Reading comes before reportValidity, because it sets the error of the amount field that
    // reportValidity then shows.
    const { patch, disorder: hasDisorderedPair } = read();
    if (form.reportValidity() && !hasDisorderedPair) finish(() => setStudyParams(id, patch));
  };

  const sheet = openSheet({
    title: getStudyName(id),
    cls: 'cki-settings',
    modeless: true,
    body: form,
    buttons: [
      { text: T('Сбросить'), cls: 'ghost', onClick: () => finishAndReopen(() => setStudyParams(id, {})) },
      { text: T('Цвета темы'), cls: 'ghost', onClick: () => finishAndReopen(() => resetStudyPalette(id)) },
      { text: T('Отмена'), onClick: () => finish(() => replaceStoredStudyParams(id, initialPatch)) },
      { text: T('Готово'), cls: 'primary', onClick: confirm },
    ],
    onClose() {
      // Opening another indicator's settings closes this sheet without going through finish, so
      // the timer is stopped here as well.
      clearTimeout(applyTimer);
      saveDiaryLater();
    },
  });
  currentSheet = sheet;
  sheet.el.focus({ preventScroll: true });

  for (const type of ['input', 'change']) {
    form.addEventListener(type, ({ target }) => {
      // A field can still send a change event as the sheet closes, which would start the timer
      // again.
      if (sheet.closed) return;
      if (target instanceof HTMLInputElement && target.type === 'color') colours[target.name] = target.value;
      applySoon();
    });
  }
  form.addEventListener('click', ({ target }) => {
    const clickedRole = target instanceof Element && target.getAttribute('data-theme-colour');
    // Accepts only known colour roles; clicks elsewhere in the form find none and are ignored
    // below.
    const role = STUDY_COLORS.find((one) => one === clickedRole);
    const picker = role && form.elements.namedItem(role);
    if (!role || !(picker instanceof HTMLInputElement)) return;
    // Setting the value from code sends no input event, so the update has to be started explicitly
    // below.
    picker.value = getStudyPalette(id, true)[role];
    colours[role] = null;
    applySoon();
  });
  // Pressing Enter in a field would otherwise submit the form and load a new page.
  form.addEventListener('submit', (event) => event.preventDefault());
  selectOnFocus(form);
  return sheet;
}
