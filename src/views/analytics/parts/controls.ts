/** The controls that cards share: the choice of a period, a timeframe and a currency. */
import { periods } from '../../../app/kit/periods';
import { state } from '../../../app/state';
import type { TextSettingName } from '../../../diary/settings';
import { handleButtonClicks } from '../../../charts/widgets/chart-controls';
import { disambiguate, T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { QZ } from '../../../foundation/qz';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import type { AnalyticsTimeframe } from '../figures/buckets';
import type { CardPeriod, CardContext } from './card';
import {
  cardRange,
  saveAnalyticsSetting,
  saveCardSetting,
  nextCur,
  findOfferedCode,
  PERIOD_CODES,
  TFS,
} from './card-settings';
import { haptic } from '../../../foundation/ui/elements';
import { menu } from '../../../foundation/ui/menus/menus';
import { seg } from '../../../foundation/ui/choices';
import { fmtDate } from '../../../foundation/time/date-text';

const TF_NAMES: Readonly<Record<AnalyticsTimeframe, string>> = {
  D: 'День',
  W: 'Неделя',
  M: 'Месяц',
  Q: 'Квартал',
  Y: 'Год',
};
const PERIOD_NAMES = [
  ['1M', '1 месяц'],
  ['3M', '3 месяца'],
  ['6M', '6 месяцев'],
  ['1Y', '1 год'],
  ['ALL', 'Вся история'],
  ['CUSTOM', 'Свой период'],
] as const;

export function renderControls(...parts: readonly MarkupPart[]): Markup {
  return html`<div class="an-controls">${parts}</div>`;
}

/** Renders buttons for the timeframes. `dataAttribute` decides which handler a click reaches. */
export function tfBar(tf: AnalyticsTimeframe, attr = 'tf', offered = TFS): Markup {
  const items = offered.map((code) => [code, T(TF_NAMES[code])] as const);
  return seg(items, tf, attr);
}

export function periodBar({ code }: CardPeriod): Markup {
  const chips = periods().filter(([one]) => findOfferedCode(PERIOD_CODES, one));
  return html`<div class="an-periods">${seg(chips, code, 'period')}<button type="button" class="icon-btn sm" data-custom
    aria-label="${T('Свой период')}" title="${T('Свой период')}" aria-pressed="${String(code === 'CUSTOM')}">${icon('calendar')}</button></div>`;
}

function periodLabel({ code, from, to }: CardPeriod): string {
  if (code === 'CUSTOM' && (from || to)) return [from, to].map((day) => fmtDate(day, 'num') || '…').join(' – ');
  return T(PERIOD_NAMES.find(([one]) => one === code)?.[1] ?? '');
}

export function periodDrop(period: CardPeriod): Markup {
  return html`<button type="button" class="ui-pick ${period.code === 'CUSTOM' && 'on'}" data-periods aria-haspopup="listbox"
    aria-expanded="false" title="${T(disambiguate('Период', 'Период времени'))}">${icon('calendar')}<span>${periodLabel(period)}</span>${icon('chevD')}</button>`;
}

/** Renders an amount as a button that switches to the next currency. */
export function bigSum(text: string, cls = ''): Markup {
  return html`<button type="button" class="an-sum ${cls}" data-nextcur title="${T('Нажмите — сменить валюту')}">${text}</button>`;
}

function choosePeriod(place: CardContext, code: string): void {
  saveCardSetting(place.id, 'cardPeriod', code);
  place.rebuild();
}

function customPeriod(place: CardContext): void {
  const { from, to } = cardRange(place.id);
  QZ.forms?.periodPicker?.(from ?? state.period.from, to ?? state.period.to, (first, last) => {
    saveCardSetting(place.id, 'cardRange', { from: first, to: last });
    choosePeriod(place, 'CUSTOM');
  });
}

function pickPeriod(place: CardContext, anchor: HTMLElement): void {
  menu(anchor, PERIOD_NAMES, place.period.code, (code) =>
    code === 'CUSTOM' ? customPeriod(place) : choosePeriod(place, code),
  );
}

export function bindControls(place: CardContext): void {
  handleButtonClicks(place.body, place.signal, {
    period: (code) => choosePeriod(place, code),
    custom: () => customPeriod(place),
    periods: (_, anchor) => pickPeriod(place, anchor),
    tf(code) {
      saveCardSetting(place.id, 'anCardTf', code);
      place.rebuild();
    },
    nextcur() {
      saveCardSetting(place.id, 'anCardCur', nextCur(place.id));
      haptic();
      place.rebuild();
    },
  });
}

/**
 * Saves a setting when the user clicks one of a card's own buttons, which have the attribute "data-choice" with the new
 * value.
 */
export function bindSettingButtons(place: CardContext, key: TextSettingName, also?: () => void): void {
  handleButtonClicks(place.body, place.signal, {
    choice(value, button) {
      if (button.classList.contains('active')) return;
      saveAnalyticsSetting(key, value);
      also?.();
      place.rebuild();
    },
  });
}
