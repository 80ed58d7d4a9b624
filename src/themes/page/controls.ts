/** The controls that several themes have on the themes page. Each changes one field of its theme's settings. */
import { app } from '../../app/app';
import { renderSettingRow, renderSettingSwitch } from '../../app/kit/setting-rows';
import { T } from '../../foundation/i18n';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { seg } from '../../foundation/ui/choices';

/** What a control needs of its theme. */
export interface ConfigurableTheme {
  /** Returns the stored settings, which the control changes in place. */
  cfg(): object;
  /** Makes the theme show its changed settings. */
  apply(): void;
  /** The times of day that can be chosen. */
  TIMES?: SettingChoices;
  /** Lets so many leaves or flakes fall at once. */
  drop?(count: number): void;
}

/** The values of a setting, each with the phrase that names it. */
export type SettingChoices = readonly (readonly [value: string, label: string])[];

export interface ThemeControl {
  /**
   * The setting's name. A click on an element with the attribute `data-th-<field>` calls `onClick` with the attribute's
   * value.
   */
  field: string;
  markup(theme: ConfigurableTheme): MarkupPart;
  /** Changes the setting. Afterwards the diary is saved and the card drawn again. */
  onClick(theme: ConfigurableTheme, value: string): void;
  /** Called after each drawing of the card, for what can't be written as markup, such as a canvas. */
  onDrawn?(card: HTMLElement): void;
}

const getSettings = (theme: ConfigurableTheme): Record<string, unknown> => theme.cfg() as Record<string, unknown>;

/** Draws the figures on the page anew, so that themes and the overview show a changed setting at once. */
export function refreshFigures(): void {
  if (app.live) app.refreshLive();
}

/** Buttons of which one is selected. A stored value that isn't among the choices counts as `usual`. */
export function renderChoice(theme: ConfigurableTheme, field: string, choices: SettingChoices, usual: string): Markup {
  const stored = getSettings(theme)[field];
  const items = choices.map(([value, label]) => [value, T(label)] as const);
  return seg(items, choices.some(([value]) => value === stored) ? stored : usual, `th-${field}`);
}

/** A switch. `drops` is how many leaves or flakes fall at once when it is switched on. */
export function createThemeSwitch(field: string, title: string, note?: string, drops = 0): ThemeControl {
  return {
    field,
    markup: (theme) =>
      renderSettingSwitch(
        { title: T(title), note: note && T(note) },
        Boolean(getSettings(theme)[field]),
        `th-${field}`,
      ),
    onClick(theme) {
      const settings = getSettings(theme);
      settings[field] = !settings[field];
      theme.apply();
      refreshFigures();
      if (settings[field] && drops) theme.drop?.(drops);
    },
  };
}

/**
 * The choice of the time of day. `byClock` returns the explanation, translated, for when the time follows the clock.
 */
export function createTimeOfDayControl(title: string, byClock: () => string): ThemeControl {
  return {
    field: 'time',
    markup(theme) {
      const times = theme.TIMES ?? [];
      const fixed = times.some(([time]) => time !== 'auto' && time === getSettings(theme)['time']);
      const note = fixed ? T('Время суток зафиксировано.') : byClock();
      return renderSettingRow({ title: T(title), note }, renderChoice(theme, 'time', times, 'auto'));
    },
    onClick(theme, time) {
      getSettings(theme)['time'] = time;
      theme.apply();
    },
  };
}

/** Explains that the system's settings don't allow animations. */
export function renderReducedMotionWarning(): Markup {
  return html`<span class="th-warn">${T('В системе отключены анимации — обои не двигаются')}</span>`;
}
