/** The controls that several themes have on the themes page. Each changes one field of its theme's settings. */
import { app } from '../../app/app';
import { renderSettingRow, renderSettingSwitch } from '../../app/kit/setting-rows';
import { T } from '../../foundation/i18n';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { renderSegmentedControl } from '../../foundation/ui/choices';

/** The part of a theme that the controls use. */
export interface ConfigurableTheme {
  /** Returns the stored settings, which the control changes in place. */
  cfg(): object;
  /** Makes the theme show its changed settings. */
  apply(): void;
  /** The times of day that can be chosen. */
  TIMES?: SettingChoices;
  /** Lets `count` leaves or snowflakes fall at once. */
  drop?(count: number): void;
}

/**
 * The values that a setting can have, each with its label. The labels are Russian phrases, which are translated when
 * they are shown.
 */
export type SettingChoices = readonly (readonly [value: string, label: string])[];

export interface ThemeControl {
  /**
   * The setting's name. A click on an element with the attribute `data-th-<field>` calls `onClick` with the attribute's
   * value.
   */
  field: string;
  markup(theme: ConfigurableTheme): MarkupPart;
  /** Changes the setting. The themes page then saves the diary and draws the settings again. */
  onClick(theme: ConfigurableTheme, value: string): void;
  /** Called each time the settings have been drawn. Adds what can't be written as markup, such as a canvas. */
  onDrawn?(card: HTMLElement): void;
}

const getSettings = (theme: ConfigurableTheme): Record<string, unknown> => theme.cfg() as Record<string, unknown>;

/** Updates the figures on the page, so that the theme and the overview show a changed setting at once. */
export function refreshFigures(): void {
  if (app.live) app.refreshLive();
}

/**
 * Returns a row of buttons of which one is selected. If the stored value isn't among the choices, `usual` is selected.
 */
export function renderChoice(theme: ConfigurableTheme, field: string, choices: SettingChoices, usual: string): Markup {
  const stored = getSettings(theme)[field];
  const items = choices.map(([value, label]) => [value, T(label)] as const);
  return renderSegmentedControl(items, choices.some(([value]) => value === stored) ? stored : usual, `th-${field}`);
}

/**
 * Creates a switch that turns a setting on and off. `drops` is how many leaves or snowflakes fall at once when it is
 * turned on.
 */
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
 * Creates the control for the time of day. `byClock` returns the translated note that is shown while the time of day
 * isn't fixed.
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

/** Returns the warning that animations are switched off in the system's settings. */
export function renderReducedMotionWarning(): Markup {
  return html`<span class="th-warn">${T('В системе отключены анимации — обои не двигаются')}</span>`;
}
