/** The money that came from outside, less what was taken out. */
import { conv, dayView } from '../../../app/kit/money-shown';
import { pagerHtml } from '../../../app/kit/pager';
import { onPresses } from '../../../charts/widgets/bar';
import { engine } from '../../../diary/engine';
import { T } from '../../../foundation/i18n';
import { html, type Markup, setInnerHtml } from '../../../foundation/text/markup';
import { bucketLabel, type Tf } from '../figures/buckets';
import { type Counting, type InflowBucket, inflowBuckets } from '../figures/inflow';
import { inflowSheet, pageOf } from '../inflow/breakdown';
import type { Card, Help } from '../parts/card';
import { cardCur, oneOf, setting } from '../parts/choices';
import { bindChoice, controls, periodDrop, tfBar } from '../parts/controls';
import { cells, fmtCur, type Format, nothing, rowInside, toned } from '../parts/pieces';
import { bucketBars, SHORT_PLOT } from '../parts/plot';
import { sum } from '../../../foundation/lists';

const HELP: Help = [
  [
    'Что это.',
    'Деньги, которые пришли в портфель извне: пополнения и покупки за внешние средства. Выводы — со знаком минус. К доходу от криптовалют это отношения не имеет.',
  ],
  ['Столбики.', 'Итог за неделю, месяц, квартал или год: выше нуля — внесли больше, чем вывели.'],
  [
    'Над графиком.',
    'Пришло минус выведено за выбранный период — сколько своих денег вы вложили; пока вы держите палец на столбике — за него. Нажмите на сумму, чтобы сменить валюту.',
  ],
];
const OFFERED: readonly Tf[] = ['W', 'M', 'Q', 'Y'];
const PER_PAGE = 8;

/** Outlives the screen. */
let wantedPage = 0;

function bucketRow({ b, inn, out }: InflowBucket, tf: Tf, fmt: Format): Markup {
  const both = html`${inn > 0 && toned(fmt(inn, true))}${inn > 0 && out < 0 && ' · '}${out < 0 && toned(fmt(out))}`;
  const net = html`<b>${toned(fmt(inn + out, true))}</b>`;
  return html`<button type="button" class="row an-row" data-bucket="${b}">${rowInside(bucketLabel(b, tf), both, net)}</button>`;
}

function list(buckets: readonly InflowBucket[], tf: Tf, fmt: Format): Markup {
  if (buckets.length === 0) return nothing('За период денег извне не поступало.');
  const { page, pages, shown } = pageOf(buckets.toReversed(), wantedPage, PER_PAGE);
  const rows = shown.map((bucket) => bucketRow(bucket, tf, fmt));
  return html`<div class="rows an-list">${rows}</div>${pagerHtml(page, pages, buckets.length, PER_PAGE)}`;
}

export const inflow: Card = {
  id: 'inflow',
  title: () => 'Приток денежных средств',
  help: HELP,
  build(place) {
    const { period, all, rebuild } = place;
    const tf = oneOf(OFFERED, setting('inflowTf')) ?? 'M';
    const cur = cardCur(place.id);
    const fmt = fmtCur(cur);
    const counting: Counting = { all, cur, convert: conv, ratesThen: dayView };
    const buckets = inflowBuckets(counting, engine.flowItems(null, null), period, tf);
    const came = sum(buckets, ({ inn }) => inn);
    const went = sum(buckets, ({ out }) => out);

    const totals = cells([
      [T('Пришло'), html`<span class="pos">+${fmt(came)}</span>`],
      [T('Выведено'), toned(fmt(went))],
    ]);
    const choices = controls(tfBar(tf, 'choice', OFFERED), periodDrop(period));
    // Without any rate of the currency the sums are unknown, not zero.
    const counted = conv(1, null, cur) !== null && html`${totals}${list(buckets, tf, fmt)}`;
    setInnerHtml(place.body, html`${choices}${SHORT_PLOT}${counted}`);
    bindChoice(place, 'inflowTf', () => (wantedPage = 0));
    onPresses(place.body, place.signal, {
      bucket: (bucket) => inflowSheet(bucket, { ...counting, tf, period, changed: rebuild }),
      page(index) {
        wantedPage = Number(index);
        rebuild();
      },
    });

    const chart = bucketBars(place, {
      buckets,
      tf,
      fmt,
      label: T('Приток'),
      sumOf: ({ inn, out }) => inn + out,
      whole: { caption: T('Приток за период'), sum: came + went },
    });
    return { redraw: () => chart.draw() };
  },
};
