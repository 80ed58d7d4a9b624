/** A table of ten key figures of a period, such as its return and its largest drawdown. */
import { retInfoBtn, retOf } from '../../../app/kit/returns-shown';
import { describeValuationStart } from '../../../app/kit/valuation-start';
import { engine } from '../../../diary/engine';
import type { DayResult, PeriodStats } from '../../../diary/figures/returns';
import { T } from '../../../foundation/i18n';
import { html, type Markup } from '../../../foundation/text/markup';
import type { AnalyticsCard, AnalyticsData, HelpParagraphs } from '../parts/card';
import { cardCur, cardPeriod } from '../parts/card-settings';
import { bigSum, renderControls, periodBar } from '../parts/controls';
import { cells, fmtCur, type AmountFormatter, renderEmptyNote, renderSignedFigure } from '../parts/pieces';
import { renew } from '../../../foundation/ui/reconcile-html';
import { pct } from '../../../foundation/text/numbers';
import { fmtDate } from '../../../foundation/time/date-text';

const HELP: HelpParagraphs = [
  [
    'Доходность (TWR).',
    'Результат вложений за период без влияния пополнений и выводов: доходности дней перемножаются.',
  ],
  [
    'Доход за период.',
    'Изменение стоимости минус пополнения и плюс выводы — сколько заработал (или потерял) сам портфель.',
  ],
  ['Пополнения − выводы.', 'Сколько денег пришло извне за период за вычетом выведенных.'],
  ['Макс. просадка.', 'Самое глубокое падение от предыдущего максимума внутри периода.'],
  ['Лучший и худший день.', 'Дни с наибольшей и наименьшей доходностью.'],
  ['Волатильность.', 'Разброс дневных доходностей, пересчитанный на год: чем больше, тем сильнее колебания.'],
  ['Валюта.', 'Нажмите на сумму «Средний капитал» — сводка покажется в следующей выбранной валюте.'],
];

function dayResult({ d, ret }: DayResult): Markup {
  return html`${renderSignedFigure(pct(ret))}<small> · ${fmtDate(d, 'short')}</small>`;
}

function figures(of: PeriodStats, fmt: AmountFormatter): Markup {
  const capital = fmt(of.base);
  return cells([
    [html`${T('Доходность на вложения')}${retInfoBtn()}`, renderSignedFigure(pct(retOf(of)))],
    [T('Доходность (TWR)'), renderSignedFigure(pct(of.twr))],
    [T('Доход за период'), renderSignedFigure(fmt(of.pnl, true))],
    [T('Пополнения − выводы'), fmt(of.flows, true)],
    [T('Средний капитал'), engine.curList().length > 1 ? bigSum(capital) : capital],
    [T('Макс. просадка'), renderSignedFigure(pct(of.maxDd))],
    [T('Лучший день'), dayResult(of.best)],
    [T('Худший день'), dayResult(of.worst)],
    [T('Дней роста / падения'), `${of.pos} / ${of.neg}`],
    [T('Волатильность (год.)'), pct(of.vol * Math.sqrt(365), 1, false)],
  ]);
}

/**
 * Shown when the currency has no exchange rates. It keeps the button that switches the currency, because the user
 * couldn't leave this currency otherwise.
 */
function noFigures(cur: string, inDollars: PeriodStats | null): Markup {
  return html`${renderEmptyNote('Нет данных')}${inDollars && html`<p class="an-nothing">${bigSum(cur)}</p>`}`;
}

export const stats: AnalyticsCard = {
  id: 'stats',
  title: () => 'Сводка за период',
  help: HELP,
  build(place) {
    const refresh = ({ live }: AnalyticsData): void => {
      const period = cardPeriod(place.id);
      const cur = cardCur(place.id);
      const statsIn = (code: string): PeriodStats | null => engine.stats(period.from, period.to, live, code);
      const found = statsIn(cur);
      const content = found ? figures(found, fmtCur(cur)) : noFigures(cur, statsIn('USD'));
      const since = describeValuationStart(period.from);
      renew(
        place.body,
        html`${renderControls(periodBar(period))}${content}${since && html`<p class="hint">${since}</p>`}`,
      );
    };
    refresh(place);
    return { refresh };
  },
};
