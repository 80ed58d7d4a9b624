/** A card that shows how the value of deposits paid in a national currency has changed since they were made. */
import {
  type FiatDeposits,
  listDepositCurrencies,
  type DepositRow,
  getFiatDeposits,
} from '../../../app/kit/fiat-deposits';
import { T } from '../../../foundation/i18n';
import { html, type Markup, type MarkupPart, setInnerHtml } from '../../../foundation/text/markup';
import { calculateCumulativeExchangeRateGains } from '../figures/rates';
import type { AnalyticsCard, HelpParagraphs } from '../parts/card';
import { findValidChoice, getAnalyticsSetting } from '../parts/card-settings';
import { bindSettingButtons, renderCardControls } from '../parts/controls';
import {
  renderCaptionedValueGrid,
  createExchangeRateFormatter,
  renderScrollList,
  renderNoDataMessage,
  renderCardRow,
  getSignColorClass,
  renderNumberColoredBySign,
} from '../parts/figure-markup';
import { createCardChart, SHORT_PLOT_PLACEHOLDER, addTimeframeToChartData } from '../parts/card-chart';
import { vibrate } from '../../../foundation/ui/elements';
import { renderSegmentedControl } from '../../../foundation/ui/choices';
import { getCurrencySign, formatMoney } from '../../../foundation/text/money';
import { formatQuantity, formatPercent } from '../../../foundation/text/numbers';
import { formatDateWithYearUnlessCurrent } from '../../../foundation/time/date-text';

const HELP: HelpParagraphs = [
  [
    'Что это.',
    'Пополнения, сделанные рублями: сколько рублей внесено (с комиссией), сколько монет и долларов получено и по какому курсу.',
  ],
  [
    'Средний курс покупки.',
    'Сколько рублей в среднем стоил вам один доллар — внесённые рубли, делённые на полученные доллары. Комиссия входит в курс.',
  ],
  [
    'Переоценка.',
    'Сколько стоят полученные монеты в рублях сейчас минус внесённые рубли. «По курсу доллара» — из-за изменения курса (если доллар подорожал, ваши рубли «выросли»), «по цене монет» — из-за изменения цены купленных монет.',
  ],
  [
    'График.',
    'Переоценка по курсу доллара за каждый день с первого рублёвого пополнения: курс того дня против курса, по которому вы покупали.',
  ],
];
const MAX_LISTED_DEPOSITS = 12;

function formatWholeAmount(amount: number | null, currency: string, sign = false): string {
  return formatMoney(amount, currency, { dec: 0, sign });
}

/**
 * Formats a gain. Returns a dash if today's exchange rate is unknown, because every deposit would otherwise look like a
 * loss.
 */
function formatGain(amount: number, { fx, cur: currency }: FiatDeposits): string {
  return formatWholeAmount(fx > 0 ? amount : null, currency, true);
}

function renderTotals(deposits: FiatDeposits): Markup {
  const { cur: currency, fx } = deposits;
  const total = formatGain(deposits.total, deposits);
  const share = fx > 0 && deposits.pct !== null && ` · ${formatPercent(deposits.pct, 1)}`;
  return renderCaptionedValueGrid([
    [T('Внесено'), formatWholeAmount(deposits.rub, currency)],
    [T('Получено'), formatMoney(deposits.usd0, 'USD')],
    [T('Средний курс покупки'), createExchangeRateFormatter(currency)(deposits.avgRate)],
    [T('Курс сейчас'), createExchangeRateFormatter(currency)(fx || null)],
    [T('Стоимость сейчас'), formatWholeAmount(fx > 0 ? deposits.rubNow : null, currency)],
    [T('Переоценка'), html`<span class="${getSignColorClass(total)}">${total}${share}</span>`],
  ]);
}

function renderLine(phrase: string, amount: MarkupPart): Markup {
  return html`<div><dt>${T(phrase)}</dt><dd class="num">${amount}</dd></div>`;
}

function renderGainParts(deposits: FiatDeposits): Markup {
  return html`<dl class="an-lines">${renderLine('По курсу доллара', renderNumberColoredBySign(formatGain(deposits.fxPart, deposits)))}
    ${Math.abs(deposits.pricePart) >= 0.5 && renderLine('По цене монет', renderNumberColoredBySign(formatGain(deposits.pricePart, deposits)))}
    ${deposits.fee > 0 && renderLine('Комиссии (входят в сумму)', formatWholeAmount(deposits.fee, deposits.cur))}</dl>`;
}

function renderDepositRow({ op, a, rub: paidAmount, fee, rate, total }: DepositRow, deposits: FiatDeposits): Markup {
  const { cur: currency } = deposits;
  const details = [
    formatDateWithYearUnlessCurrent(op.d),
    T('курс {k}', { k: createExchangeRateFormatter(currency)(op.rubRate ?? 0) }),
    fee > 0 && T('комиссия {v}', { v: formatWholeAmount(fee, currency) }),
    rate !== null && T('доллар по {k}', { k: createExchangeRateFormatter(currency)(rate) }),
  ];
  const title = `${formatWholeAmount(paidAmount, currency)} → ${formatQuantity(op.qty)} ${a?.ticker ?? op.asset}`;
  return renderCardRow(
    title,
    details.filter(Boolean).join(' · '),
    html`<b>${renderNumberColoredBySign(formatGain(total, deposits))}</b>`,
  );
}

export const fiatDepositsCard: AnalyticsCard = {
  id: 'rub',
  title: () =>
    listDepositCurrencies().every((currency) => currency === 'RUB')
      ? 'Рублёвые пополнения и переоценка'
      : 'Пополнения в валюте и переоценка',
  help: HELP,
  hasContent: () => listDepositCurrencies().length > 0,
  build(cardContext) {
    const offered = listDepositCurrencies();
    const currency = findValidChoice(offered, getAnalyticsSetting('anDepCur')) ?? offered[0] ?? 'RUB';
    const deposits = getFiatDeposits(currency);
    if (deposits.n === 0) {
      setInnerHtml(cardContext.body, renderNoDataMessage('Пополнений в рублях пока нет.'));
      return {};
    }
    const points = calculateCumulativeExchangeRateGains(cardContext.dayViews, deposits.rows, currency, deposits.fx);
    const hasChart = points.length > 1;
    const currencyButtons = offered.map((code) => [code, `${getCurrencySign(code)} ${code}`] as const);
    const rows = deposits.rows.slice(0, MAX_LISTED_DEPOSITS).map((deposit) => renderDepositRow(deposit, deposits));
    setInnerHtml(
      cardContext.body,
      html`${offered.length > 1 && renderCardControls(renderSegmentedControl(currencyButtons, currency, 'choice'))}${renderTotals(deposits)}${renderGainParts(deposits)}
        ${hasChart && SHORT_PLOT_PLACEHOLDER}${renderScrollList(rows)}`,
    );
    bindSettingButtons(cardContext, 'anDepCur', vibrate);
    if (!hasChart) return {};

    const series = [{ name: T('Переоценка по курсу доллара'), color: '#F5C451', width: 1.8, points }];
    const chart = createCardChart(
      cardContext,
      addTimeframeToChartData('D', { series, zero: true, fmt: (value) => formatWholeAmount(value, currency) }),
      {
        fitAll: true,
      },
    );
    return { redraw: () => chart.draw() };
  },
};
