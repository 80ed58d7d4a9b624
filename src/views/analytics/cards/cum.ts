/** The portfolio against simply holding bitcoin. */
import type { Series } from '../../../charts/model/types';
import { theme } from '../../../charts/paint/colours';
import { T } from '../../../foundation/i18n';
import { html, setInnerHtml } from '../../../foundation/text/markup';
import { growthLine, growthRows } from '../figures/growth';
import { distinctFrom } from '../figures/hues';
import type { Card, Help } from '../parts/card';
import { controls, periodBar } from '../parts/controls';
import { plot, PLOT, timed, viewFor } from '../parts/plot';
import { btcCloses } from './btc-closes';
import { pct } from '../../../foundation/text/numbers';

const HELP: Help = [
  [
    'Что это.',
    'Как вырос бы 1 $, вложенный в начале периода: линия портфеля — по доходности дней (пополнения не влияют), оранжевая — изменение цены Bitcoin за то же время.',
  ],
  [
    'Зачем.',
    'Видно, обгоняет ли портфель биткоин: если линия портфеля выше — вложения работают лучше, чем просто держать BTC.',
  ],
  ['Начало.', '0 % — первый день периода, выбранного на карточке.'],
];
const BITCOIN = '#F7931A';

function ownColour(): string {
  const { accent, pos } = theme();
  return distinctFrom(accent, BITCOIN, [pos, '#7FB4E8', '#A5C969']);
}

export const cum: Card = {
  id: 'cum',
  title: () => 'Накопленная доходность и BTC',
  help: HELP,
  build(place) {
    const { all, cur, period } = place;
    const rows = growthRows(all, cur, btcCloses(all[0]?.d, place.rebuild));
    const own = { name: T('Портфель'), color: ownColour(), area: true, points: growthLine(rows, 'index', period.from) };
    const bitcoin = { name: 'Bitcoin', color: BITCOIN, width: 1.6, points: growthLine(rows, 'btc', period.from) };
    const series: Series[] = cur === 'BTC' ? [own] : [own, bitcoin];

    setInnerHtml(place.body, html`${controls(periodBar(period))}${PLOT}`);
    const data = timed('D', { series, mode: 'pct', zero: true, fmt: (value) => pct(value) });
    const chart = plot(place, data, viewFor(period));
    return {
      redraw() {
        own.color = ownColour();
        chart.draw();
      },
    };
  },
};
