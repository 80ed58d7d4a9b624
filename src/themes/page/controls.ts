/** The controls that themes share. Each writes one field of its theme's settings. */
import { app } from '../../app/app';
import { settingRow, settingSwitch } from '../../app/kit/setting-rows';
import { T } from '../../foundation/i18n';
import { html, type Markup, type MarkupPart } from '../../foundation/text/markup';
import { seg } from '../../foundation/ui/choices';

/** What any control asks of its theme. */
export interface Tunable {
  cfg(): object;
  apply(): void;
  TIMES?: Choices;
  drop?(count: number): void;
}

/** Values with the phrases that name them. */
export type Choices = readonly (readonly [value: string, label: string])[];

export interface Control {
  /** Its field. A press on an element with the attribute `data-th-<field>` comes to `press`, with that attribute's value. */
  field: string;
  markup(theme: Tunable): MarkupPart;
  /** The diary is saved and the card drawn again after it. */
  press(theme: Tunable, value: string): void;
  /** After each drawing of the card, for what markup can't hold. */
  drawn?(card: HTMLElement): void;
}

const settingsOf = (theme: Tunable): Record<string, unknown> => theme.cfg() as Record<string, unknown>;

/** Every theme, and the overview's card, take a changed setting at once. */
export function liveRefresh(): void {
  if (app.live) app.refreshLive();
}

/** A stored value that is none of the choices counts as `usual`. */
export function segments(theme: Tunable, field: string, choices: Choices, usual: string): Markup {
  const stored = settingsOf(theme)[field];
  const items = choices.map(([value, label]) => [value, T(label)] as const);
  return seg(items, choices.some(([value]) => value === stored) ? stored : usual, `th-${field}`);
}

/** `drops`: so many things fall at once when it is switched on. */
export function themeSwitch(field: string, title: string, note?: string, drops = 0): Control {
  return {
    field,
    markup: (theme) =>
      settingSwitch({ title: T(title), note: note && T(note) }, Boolean(settingsOf(theme)[field]), `th-${field}`),
    press(theme) {
      const settings = settingsOf(theme);
      settings[field] = !settings[field];
      theme.apply();
      liveRefresh();
      if (settings[field] && drops) theme.drop?.(drops);
    },
  };
}

/** `byClock` says, translated, what happens while the clock decides. */
export function timeOfDay(title: string, byClock: () => string): Control {
  return {
    field: 'time',
    markup(theme) {
      const times = theme.TIMES ?? [];
      const fixed = times.some(([time]) => time !== 'auto' && time === settingsOf(theme)['time']);
      const note = fixed ? T('Время суток зафиксировано.') : byClock();
      return settingRow({ title: T(title), note }, segments(theme, 'time', times, 'auto'));
    },
    press(theme, time) {
      settingsOf(theme)['time'] = time;
      theme.apply();
    },
  };
}

export function reducedWarning(): Markup {
  return html`<span class="th-warn">${T('В системе отключены анимации — обои не двигаются')}</span>`;
}
