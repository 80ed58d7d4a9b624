/** A chart of the money that was brought into the portfolio, less the money taken out. */
import { conv, dayView } from '../../../app/kit/format-money';
import { pagerHtml } from '../../../app/kit/pager';
import { handleButtonClicks } from '../../../charts/widgets/chart-controls';
import { engine } from '../../../diary/engine';
import { T } from '../../../foundation/i18n';
import { html, type Markup, setInnerHtml } from '../../../foundation/text/markup';
import { bucketLabel, type AnalyticsTimeframe } from '../figures/buckets';
import { type InflowConversion, type InflowBucket, sumInflowByBucket } from '../figures/inflow';
import { inflowSheet, getListPage } from '../inflow/breakdown';
import type { AnalyticsCard, HelpParagraphs } from '../parts/card';
import { cardCur, findOfferedCode, getAnalyticsSetting } from '../parts/card-settings';
import { bindSettingButtons, renderControls, periodDrop, tfBar } from '../parts/controls';
import {
  cells,
  fmtCur,
  type AmountFormatter,
  renderEmptyNote,
  renderRowContent,
  renderSignedFigure,
} from '../parts/pieces';
import { createBucketChart, SHORT_PLOT_PLACEHOLDER } from '../parts/plot';
import { sum } from '../../../foundation/lists';

const HELP: HelpParagraphs = [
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
const OFFERED: readonly AnalyticsTimeframe[] = ['W', 'M', 'Q', 'Y'];
const PER_PAGE = 8;

/** The selected page of the list. It stays the same when the user leaves the screen and returns. */
let wantedPage = 0;

function bucketRow({ b, inn, out }: InflowBucket, tf: AnalyticsTimeframe, fmt: AmountFormatter): Markup {
  const both = html`${inn > 0 && renderSignedFigure(fmt(inn, true))}${inn > 0 && out < 0 && ' · '}${out < 0 && renderSignedFigure(fmt(out))}`;
  const net = html`<b>${renderSignedFigure(fmt(inn + out, true))}</b>`;
  return html`<button type="button" class="row an-row" data-bucket="${b}">${renderRowContent(bucketLabel(b, tf), both, net)}</button>`;
}

function list(buckets: readonly InflowBucket[], tf: AnalyticsTimeframe, fmt: AmountFormatter): Markup {
  if (buckets.length === 0) return renderEmptyNote('За период денег извне не поступало.');
  const { page, pages, shown } = getListPage(buckets.toReversed(), wantedPage, PER_PAGE);
  const rows = shown.map((bucket) => bucketRow(bucket, tf, fmt));
  return html`<div class="rows an-list">${rows}</div>${pagerHtml(page, pages, buckets.length, PER_PAGE)}`;
}

export const inflow: AnalyticsCard = {
  id: 'inflow',
  title: () => 'Приток денежных средств',
  help: HELP,
  build(place) {
    const { period, all, rebuild } = place;
    const tf = findOfferedCode(OFFERED, getAnalyticsSetting('inflowTf')) ?? 'M';
    const cur = cardCur(place.id);
    const fmt = fmtCur(cur);
    const counting: InflowConversion = { all, cur, convert: conv, ratesThen: dayView };
    const buckets = sumInflowByBucket(counting, engine.flowItems(null, null), period, tf);
    const came = sum(buckets, ({ inn }) => inn);
    const went = sum(buckets, ({ out }) => out);

    const totals = cells([
      [T('Пришло'), html`<span class="pos">+${fmt(came)}</span>`],
      [T('Выведено'), renderSignedFigure(fmt(went))],
    ]);
    const choices = renderControls(tfBar(tf, 'choice', OFFERED), periodDrop(period));
    // Without an exchange rate the totals are unknown, not zero, so they are left out.
    const counted = conv(1, null, cur) !== null && html`${totals}${list(buckets, tf, fmt)}`;
    setInnerHtml(place.body, html`${choices}${SHORT_PLOT_PLACEHOLDER}${counted}`);
    bindSettingButtons(place, 'inflowTf', () => (wantedPage = 0));
    handleButtonClicks(place.body, place.signal, {
      bucket: (bucket) => inflowSheet(bucket, { ...counting, tf, period, changed: rebuild }),
      page(index) {
        wantedPage = Number(index);
        rebuild();
      },
    });

    const chart = createBucketChart(place, {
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
