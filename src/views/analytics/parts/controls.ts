/** The controls that cards share: the choice of a period, a timeframe and a currency. */
import { listPeriods } from '../../../app/kit/periods';
import { state } from '../../../app/state';
import type { TextSettingName } from '../../../diary/settings';
import { bindButtonClicks } from '../../../charts/widgets/chart-controls';
import { choosePhraseForAmbiguousWord, T } from '../../../foundation/i18n';
import { icon } from '../../../foundation/icons';
import { QZ } from '../../../foundation/qz';
import { html, type Markup, type MarkupPart } from '../../../foundation/text/markup';
import type { AnalyticsTimeframe } from '../figures/buckets';
import type { CardPeriod, CardContext } from './card';
import {
  getEnteredCustomPeriodDates,
  saveAnalyticsSetting,
  saveCardSetting,
  getNextCardCurrency,
  findValidChoice,
  PERIOD_CODES,
  ANALYTICS_TIMEFRAMES,
} from './card-settings';
import { vibrate } from '../../../foundation/ui/elements';
import { openDropdownMenu } from '../../../foundation/ui/menus/menus';
import { renderSegmentedControl } from '../../../foundation/ui/choices';
import { formatDate } from '../../../foundation/time/date-text';

const TIMEFRAME_PHRASES: Readonly<Record<AnalyticsTimeframe, string>> = {
  D: 'День',
  W: 'Неделя',
  M: 'Месяц',
  Q: 'Квартал',
  Y: 'Год',
};
const PERIOD_PHRASES = [
  ['1M', '1 месяц'],
  ['3M', '3 месяца'],
  ['6M', '6 месяцев'],
  ['1Y', '1 год'],
  ['ALL', 'Вся история'],
  ['CUSTOM', 'Свой период'],
] as const;

export function renderCardControls(...parts: readonly MarkupPart[]): Markup {
  return html`<div class="an-controls">${parts}</div>`;
}

/** Renders buttons for the timeframes. A click calls the handler that is registered for `dataAttribute`. */
export function renderTimeframeButtons(
  timeframe: AnalyticsTimeframe,
  dataAttribute = 'tf',
  timeframes = ANALYTICS_TIMEFRAMES,
): Markup {
  const items = timeframes.map((code) => [code, T(TIMEFRAME_PHRASES[code])] as const);
  return renderSegmentedControl(items, timeframe, dataAttribute);
}

export function renderPeriodButtons({ code }: CardPeriod): Markup {
  const chips = listPeriods().filter(([periodCode]) => findValidChoice(PERIOD_CODES, periodCode));
  return html`<div class="an-periods">${renderSegmentedControl(chips, code, 'period')}<button type="button" class="icon-btn sm" data-custom
    aria-label="${T('Свой период')}" title="${T('Свой период')}" aria-pressed="${String(code === 'CUSTOM')}">${icon('calendar')}</button></div>`;
}

function formatPeriod({ code, from, to }: CardPeriod): string {
  if (code === 'CUSTOM' && (from || to)) return [from, to].map((day) => formatDate(day, 'num') || '…').join(' – ');
  return T(PERIOD_PHRASES.find(([periodCode]) => periodCode === code)?.[1] ?? '');
}

export function renderPeriodDropdown(period: CardPeriod): Markup {
  return html`<button type="button" class="ui-pick ${period.code === 'CUSTOM' && 'on'}" data-periods aria-haspopup="listbox"
    aria-expanded="false" title="${T(choosePhraseForAmbiguousWord('Период', 'Период времени'))}">${icon('calendar')}<span>${formatPeriod(period)}</span>${icon('chevD')}</button>`;
}

/** Renders an amount as a button that switches the card to the next of the user's currencies. */
export function renderNextCurrencyButton(amountText: string, className = ''): Markup {
  return html`<button type="button" class="an-sum ${className}" data-nextcur title="${T('Нажмите — сменить валюту')}">${amountText}</button>`;
}

function selectPeriod(cardContext: CardContext, code: string): void {
  saveCardSetting(cardContext.id, 'cardPeriod', code);
  cardContext.rebuild();
}

function openCustomPeriod(cardContext: CardContext): void {
  const { from, to } = getEnteredCustomPeriodDates(cardContext.id);
  QZ.forms?.periodPicker?.(from ?? state.period.from, to ?? state.period.to, (first, last) => {
    saveCardSetting(cardContext.id, 'cardRange', { from: first, to: last });
    selectPeriod(cardContext, 'CUSTOM');
  });
}

function openPeriodMenu(cardContext: CardContext, anchor: HTMLElement): void {
  openDropdownMenu(anchor, PERIOD_PHRASES, cardContext.period.code, (code) =>
    code === 'CUSTOM' ? openCustomPeriod(cardContext) : selectPeriod(cardContext, code),
  );
}

export function bindCardControls(cardContext: CardContext): void {
  bindButtonClicks(cardContext.body, cardContext.signal, {
    period: (code) => selectPeriod(cardContext, code),
    custom: () => openCustomPeriod(cardContext),
    periods: (_, anchor) => openPeriodMenu(cardContext, anchor),
    tf(code) {
      saveCardSetting(cardContext.id, 'anCardTf', code);
      cardContext.rebuild();
    },
    nextcur() {
      saveCardSetting(cardContext.id, 'anCardCur', getNextCardCurrency(cardContext.id));
      vibrate();
      cardContext.rebuild();
    },
  });
}

/**
 * Saves a setting when the user clicks one of a card's own buttons, which have the attribute "data-choice" with the new
 * value.
 */
export function bindSettingButtons(
  cardContext: CardContext,
  settingName: TextSettingName,
  onChange?: () => void,
): void {
  bindButtonClicks(cardContext.body, cardContext.signal, {
    choice(value, button) {
      if (button.classList.contains('active')) return;
      saveAnalyticsSetting(settingName, value);
      onChange?.();
      cardContext.rebuild();
    },
  });
}
