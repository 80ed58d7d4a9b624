/** The income of each day, week, month, quarter or year. */
import { retOf } from '../../../app/kit/returns-shown';
import { engine } from '../../../diary/engine';
import type { PeriodStats } from '../../../diary/figures/returns';
import { rich, T } from '../../../foundation/i18n';
import { html, type Markup, setInnerHtml } from '../../../foundation/text/markup';
import { bucketLabel, within } from '../figures/buckets';
import { chainedReturn, coveredPart, type IncomeBucket, incomeBuckets } from '../figures/income';
import type { Card, Help } from '../parts/card';
import { cardCur, oneOf, setting, TFS } from '../parts/choices';
import { bindChoice, controls, periodBar, tfBar } from '../parts/controls';
import { amountAndReturn, fmtCur, longList, row, toned } from '../parts/pieces';
import { bucketBars, PLOT } from '../parts/plot';
import { pct } from '../../../foundation/text/numbers';
import { fmtDate } from '../../../foundation/time/date-text';

const HELP: Help = [
  [
    'Что это.',
    'Доход портфеля за каждый день, неделю, месяц, квартал или год — столбики выше нуля означают рост, ниже — падение. Пополнения и выводы в доход не входят.',
  ],
  [
    'Таймфрейм.',
    'День — доход каждого дня. Неделя, месяц, квартал и год — сумма доходов за этот отрезок; в списке под графиком рядом с суммой — доходность на вложения в процентах.',
  ],
  [
    'Период.',
    'Кнопки над графиком задают период этой карточки. Над графиком — доход и доходность за весь период; пока вы держите палец на столбике — за него.',
  ],
  ['Валюта.', 'Нажмите на сумму над графиком, чтобы сменить валюту.'],
  ['Два пальца.', 'Зажмите график двумя пальцами — увидите изменение между ними.'],
];

function daysNote({ pos, neg }: PeriodStats): Markup {
  const counts = { a: html`<b class="pos">${pos}</b>`, b: html`<b class="neg">${neg}</b>` };
  return html`<p class="hint an-note">${rich('Дней роста / падения: {a} / {b}', counts)}</p>`;
}

export const pnl: Card = {
  id: 'pnl',
  title: () => 'Доходность',
  help: HELP,
  build(place) {
    const { period } = place;
    const tf = oneOf(TFS, setting('pnlTf')) ?? 'D';
    const cur = cardCur(place.id);
    const fmt = fmtCur(cur);
    const views = place.all.filter(({ d }) => within(period, d));
    const buckets = incomeBuckets(views, tf, cur);
    const whole = engine.stats(period.from, period.to, place.live, cur);
    const retOfBucket = (bucket: IncomeBucket): number =>
      engine.mwr(bucket.views, cur).mwr ?? chainedReturn(bucket, cur);

    const bucketRow = (bucket: IncomeBucket): Markup => {
      const days = coveredPart(bucket, tf, period)?.map((day) => fmtDate(day, 'num'));
      const title = html`<span>${bucketLabel(bucket.b, tf)}${days && html`<small class="hint"> · <span class="num">${days.join('–')}</span></small>`}</span>`;
      return row(title, null, amountAndReturn(fmt(bucket.pnl, true), retOfBucket(bucket)));
    };
    const listed = tf !== 'D' && buckets.length > 0;
    const list = listed && longList(buckets.toReversed().map(bucketRow));
    setInnerHtml(
      place.body,
      html`${controls(tfBar(tf, 'choice'), periodBar(period))}${PLOT}${whole && daysNote(whole)}${list}`,
    );
    bindChoice(place, 'pnlTf');

    const chart = bucketBars(place, {
      buckets,
      tf,
      fmt,
      label: T('Доход'),
      sumOf: (bucket) => bucket.pnl,
      beside: (bucket) => toned(pct(retOfBucket(bucket))),
      whole: { caption: T('Доход за период'), sum: whole?.pnl ?? null, beside: whole && toned(pct(retOf(whole))) },
    });
    return { redraw: () => chart.draw() };
  },
};
