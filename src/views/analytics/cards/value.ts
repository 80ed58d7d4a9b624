/** A chart of the portfolio's value over time. */
import { PortfolioChart } from '../../../charts/widgets/portfolio-chart';
import type { AnalyticsCard } from '../parts/card';
import { cardCur, saveCardSetting } from '../parts/card-settings';

export const value: AnalyticsCard = {
  id: 'value',
  title: () => 'Динамика портфеля',
  wide: true,
  build({ id, body, signal }) {
    const chart = new PortfolioChart(body, {
      tall: true,
      cur: () => cardCur(id),
      curPick: (code) => saveCardSetting(id, 'anCardCur', code),
    });
    signal.addEventListener('abort', () => chart.destroy());
    return chart;
  },
};
