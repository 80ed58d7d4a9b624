/** How the value of deposits that were paid in a national currency has changed since. */
import { type FiatDeposits, depCurs, type DepositRow, rubDeposits } from '../../../app/kit/fiat-deposits';
import { T } from '../../../foundation/i18n';
import { html, type Markup, type MarkupPart, setInnerHtml } from '../../../foundation/text/markup';
import { calculateRevaluation } from '../figures/rates';
import type { AnalyticsCard, HelpParagraphs } from '../parts/card';
import { findOfferedCode, getAnalyticsSetting } from '../parts/card-settings';
import { bindSettingButtons, renderControls } from '../parts/controls';
import {
  cells,
  createRateFormatter,
  renderScrollList,
  renderEmptyNote,
  row,
  getSignClass,
  renderSignedFigure,
} from '../parts/pieces';
import { plot, SHORT_PLOT_PLACEHOLDER, withTimeframe } from '../parts/plot';
import { haptic } from '../../../foundation/ui/elements';
import { seg } from '../../../foundation/ui/choices';
import { curSym, formatMoney } from '../../../foundation/text/money';
import { fmtQty, pct } from '../../../foundation/text/numbers';
import { fmtDate } from '../../../foundation/time/date-text';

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
const LISTED = 12;

function whole(amount: number | null, cur: string, sign = false): string {
  return formatMoney(amount, cur, { dec: 0, sign });
}

/** Formats a gain, or a dash if today's exchange rate is unknown, because every deposit would look like a loss then. */
function gain(amount: number, { fx, cur }: FiatDeposits): string {
  return whole(fx > 0 ? amount : null, cur, true);
}

function sums(of: FiatDeposits): Markup {
  const { cur, fx } = of;
  const total = gain(of.total, of);
  const share = fx > 0 && of.pct !== null && ` · ${pct(of.pct, 1)}`;
  return cells([
    [T('Внесено'), whole(of.rub, cur)],
    [T('Получено'), formatMoney(of.usd0, 'USD')],
    [T('Средний курс покупки'), createRateFormatter(cur)(of.avgRate)],
    [T('Курс сейчас'), createRateFormatter(cur)(fx || null)],
    [T('Стоимость сейчас'), whole(fx > 0 ? of.rubNow : null, cur)],
    [T('Переоценка'), html`<span class="${getSignClass(total)}">${total}${share}</span>`],
  ]);
}

function line(phrase: string, amount: MarkupPart): Markup {
  return html`<div><dt>${T(phrase)}</dt><dd class="num">${amount}</dd></div>`;
}

function reasons(of: FiatDeposits): Markup {
  return html`<dl class="an-lines">${line('По курсу доллара', renderSignedFigure(gain(of.fxPart, of)))}
    ${Math.abs(of.pricePart) >= 0.5 && line('По цене монет', renderSignedFigure(gain(of.pricePart, of)))}
    ${of.fee > 0 && line('Комиссии (входят в сумму)', whole(of.fee, of.cur))}</dl>`;
}

function depositRow({ op, a, rub: paid, fee, rate, total }: DepositRow, of: FiatDeposits): Markup {
  const { cur } = of;
  const words = [
    fmtDate(op.d, 'short'),
    T('курс {k}', { k: createRateFormatter(cur)(op.rubRate ?? 0) }),
    fee > 0 && T('комиссия {v}', { v: whole(fee, cur) }),
    rate !== null && T('доллар по {k}', { k: createRateFormatter(cur)(rate) }),
  ];
  const title = `${whole(paid, cur)} → ${fmtQty(op.qty)} ${a?.ticker ?? op.asset}`;
  return row(title, words.filter(Boolean).join(' · '), html`<b>${renderSignedFigure(gain(total, of))}</b>`);
}

export const rub: AnalyticsCard = {
  id: 'rub',
  title: () =>
    depCurs().every((cur) => cur === 'RUB') ? 'Рублёвые пополнения и переоценка' : 'Пополнения в валюте и переоценка',
  help: HELP,
  hasContent: () => depCurs().length > 0,
  build(place) {
    const offered = depCurs();
    const cur = findOfferedCode(offered, getAnalyticsSetting('anDepCur')) ?? offered[0] ?? 'RUB';
    const deposits = rubDeposits(cur);
    if (deposits.n === 0) {
      setInnerHtml(place.body, renderEmptyNote('Пополнений в рублях пока нет.'));
      return {};
    }
    const points = calculateRevaluation(place.all, deposits.rows, cur, deposits.fx);
    const drawn = points.length > 1;
    const currencies = offered.map((code) => [code, `${curSym(code)} ${code}`] as const);
    const rows = deposits.rows.slice(0, LISTED).map((one) => depositRow(one, deposits));
    setInnerHtml(
      place.body,
      html`${offered.length > 1 && renderControls(seg(currencies, cur, 'choice'))}${sums(deposits)}${reasons(deposits)}
        ${drawn && SHORT_PLOT_PLACEHOLDER}${renderScrollList(rows)}`,
    );
    bindSettingButtons(place, 'anDepCur', haptic);
    if (!drawn) return {};

    const series = [{ name: T('Переоценка по курсу доллара'), color: '#F5C451', width: 1.8, points }];
    const chart = plot(place, withTimeframe('D', { series, zero: true, fmt: (value) => whole(value, cur) }), {
      fitAll: true,
    });
    return { redraw: () => chart.draw() };
  },
};
