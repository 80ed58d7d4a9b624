/** What became of the deposits paid in a country's money. */
import { type FiatDeposits, depCurs, type DepositRow, rubDeposits } from '../../../app/kit/fiat-deposits';
import { T } from '../../../foundation/i18n';
import { html, type Markup, type Part, setInnerHtml } from '../../../foundation/text/markup';
import { revaluation } from '../figures/rates';
import type { Card, Help } from '../parts/card';
import { oneOf, setting } from '../parts/choices';
import { bindChoice, controls } from '../parts/controls';
import { cells, fmtRate, longList, nothing, row, tone, toned } from '../parts/pieces';
import { plot, SHORT_PLOT, timed } from '../parts/plot';
import { haptic } from '../../../foundation/ui/elements';
import { seg } from '../../../foundation/ui/choices';
import { curSym, moneyText } from '../../../foundation/text/money';
import { fmtQty, pct } from '../../../foundation/text/numbers';
import { fmtDate } from '../../../foundation/time/date-text';

const HELP: Help = [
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
  return moneyText(amount, cur, { dec: 0, sign });
}

/** Without today's rate every deposit would look lost. */
function gain(amount: number, { fx, cur }: FiatDeposits): string {
  return whole(fx > 0 ? amount : null, cur, true);
}

function sums(of: FiatDeposits): Markup {
  const { cur, fx } = of;
  const total = gain(of.total, of);
  const share = fx > 0 && of.pct !== null && ` · ${pct(of.pct, 1)}`;
  return cells([
    [T('Внесено'), whole(of.rub, cur)],
    [T('Получено'), moneyText(of.usd0, 'USD')],
    [T('Средний курс покупки'), fmtRate(cur)(of.avgRate)],
    [T('Курс сейчас'), fmtRate(cur)(fx || null)],
    [T('Стоимость сейчас'), whole(fx > 0 ? of.rubNow : null, cur)],
    [T('Переоценка'), html`<span class="${tone(total)}">${total}${share}</span>`],
  ]);
}

function line(phrase: string, amount: Part): Markup {
  return html`<div><dt>${T(phrase)}</dt><dd class="num">${amount}</dd></div>`;
}

function reasons(of: FiatDeposits): Markup {
  return html`<dl class="an-lines">${line('По курсу доллара', toned(gain(of.fxPart, of)))}
    ${Math.abs(of.pricePart) >= 0.5 && line('По цене монет', toned(gain(of.pricePart, of)))}
    ${of.fee > 0 && line('Комиссии (входят в сумму)', whole(of.fee, of.cur))}</dl>`;
}

function depositRow({ op, a, rub: paid, fee, rate, total }: DepositRow, of: FiatDeposits): Markup {
  const { cur } = of;
  const words = [
    fmtDate(op.d, 'short'),
    T('курс {k}', { k: fmtRate(cur)(op.rubRate ?? 0) }),
    fee > 0 && T('комиссия {v}', { v: whole(fee, cur) }),
    rate !== null && T('доллар по {k}', { k: fmtRate(cur)(rate) }),
  ];
  const title = `${whole(paid, cur)} → ${fmtQty(op.qty)} ${a?.ticker ?? op.asset}`;
  return row(title, words.filter(Boolean).join(' · '), html`<b>${toned(gain(total, of))}</b>`);
}

export const rub: Card = {
  id: 'rub',
  title: () =>
    depCurs().every((cur) => cur === 'RUB') ? 'Рублёвые пополнения и переоценка' : 'Пополнения в валюте и переоценка',
  help: HELP,
  applies: () => depCurs().length > 0,
  build(place) {
    const offered = depCurs();
    const cur = oneOf(offered, setting('anDepCur')) ?? offered[0] ?? 'RUB';
    const deposits = rubDeposits(cur);
    if (deposits.n === 0) {
      setInnerHtml(place.body, nothing('Пополнений в рублях пока нет.'));
      return {};
    }
    const points = revaluation(place.all, deposits.rows, cur, deposits.fx);
    const drawn = points.length > 1;
    const currencies = offered.map((code) => [code, `${curSym(code)} ${code}`] as const);
    const rows = deposits.rows.slice(0, LISTED).map((one) => depositRow(one, deposits));
    setInnerHtml(
      place.body,
      html`${offered.length > 1 && controls(seg(currencies, cur, 'choice'))}${sums(deposits)}${reasons(deposits)}
        ${drawn && SHORT_PLOT}${longList(rows)}`,
    );
    bindChoice(place, 'anDepCur', haptic);
    if (!drawn) return {};

    const series = [{ name: T('Переоценка по курсу доллара'), color: '#F5C451', width: 1.8, points }];
    const chart = plot(place, timed('D', { series, zero: true, fmt: (value) => whole(value, cur) }), { fitAll: true });
    return { redraw: () => chart.draw() };
  },
};
