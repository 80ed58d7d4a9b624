/** Draws the trades of a backtest over the chart: a line from each entry to its exit. */
import { findLastPointIndexUpTo } from '../../../charts/model/points';
import type { AssetChart } from '../../../charts/widgets/asset/asset-chart';
import { html, type Markup } from '../../../foundation/text/markup';
import type { ShownBacktestResult } from '../bot';
import { formatDollars } from '../orders';
import { getTradeDirection } from './backtest-result';
import { formatPrice } from '../../../foundation/text/numbers';

const MARGIN = 4;

export function renderBacktestTradesOnChart(
  { chart, state, replay }: AssetChart,
  result: ShownBacktestResult | null,
): Markup {
  const { layout } = chart;
  // Entries and exits are placed by time on the chart's own points, so with another timeframe or
  // in a replay nothing is drawn. A null result stops here too, since its `tf` is undefined.
  if (!layout || result?.tf !== state.tf || replay) return html``;
  const { padL, padT, plotW, plotH } = layout;
  const points = chart.points();
  const tradeShapes = result.trades.map((trade) => {
    const [i0, i1] = [findLastPointIndexUpTo(points, trade.t0), findLastPointIndexUpTo(points, trade.t1)];
    // Skips a trade that began before the chart's first point or lies wholly beside the plot. One
    // that spans the entire view passes, as its line crosses it.
    if (i0 < 0 || layout.X(i1) < padL - MARGIN || layout.X(i0) > padL + plotW + MARGIN) return null;
    const from = [layout.X(i0), layout.Y(trade.entry)].map(Math.round).join(' ');
    const [x, y] = [Math.round(layout.X(i1)), Math.round(layout.Y(trade.exit))];
    // The tip of the triangle is the entry point: for a purchase it points up from below, for a
    // sale down from above.
    const arrow = trade.side === 'buy' ? 'l5 9h-10z' : 'l5-9h-10z';
    const entry = html`<path class="lb-${trade.side}" d="M${from}${arrow}"><title>${getTradeDirection(trade)} · ${formatPrice(trade.entry)}</title></path>`;
    const exit = html`<circle cx="${x}" cy="${y}" r="3.5"><title>${formatPrice(trade.exit)} · ${formatDollars(trade.pnl, true)}</title></circle>`;
    return html`<g class="${trade.pnl > 0 ? 'pos' : 'neg'}"><path class="lb-way" d="M${from}L${x} ${y}"/>${entry}${exit}</g>`;
  });
  // The view box starts at the plot's own offset, so the chart's coordinates fit unchanged.
  return html`<svg style="left:${padL}px;top:${padT}px" width="${plotW}" height="${plotH}" viewBox="${padL} ${padT} ${plotW} ${plotH}">${tradeShapes}</svg>`;
}
